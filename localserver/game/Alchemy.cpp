// The alchemy store, which sells badges for fusion dust. Its stock changes every day, and players
// can pay to refresh it sooner.

#include "dalcs/RefreshStoreDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "model/error/ErrorCode.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int FUSION_SHOP = 1;
constexpr int BADGE_COUNT = 5;  // badges in each offer

// Returns an offer for badges of this pet.
Json offerFor(const Server& server, const pugi::xml_node& pet) {
  const int price = BADGE_COUNT * gradeOf(server, pet).attribute("fusionDustToBuy").as_int();
  return {{REFRESH_STORE_ITEM,
           {{REFRESH_STORE_ITEM_ID, pet.attribute("id").as_int()},
            {REFRESH_STORE_ITEM_TYPE, SHARD},
            {REFRESH_STORE_ITEM_QTY, BADGE_COUNT},
            {REFRESH_STORE_ITEM_COST, price},
            {REFRESH_STORE_ITEM_COST_TYPE, FUSION_DUST},
            {REFRESH_STORE_ITEM_IS_SOLD, false}}}};
}

// Each offer is for a different pet, because purchase requests identify an offer only by its pet.
Json newStock(const Server& server, Player& player) {
  std::vector<pugi::xml_node> pets;
  for (const pugi::xml_node& pet : server.data.root("PetBook.xml").child("pets").children("pet"))
    if (XMLReader::flag(pet, "visible")) pets.push_back(pet);

  const int slots = variable(server, "fusionDustShopSlots");
  Json stock = Json::array();
  while (std::ssize(stock) < slots && !pets.empty()) {
    const auto pet = pets.begin() + static_cast<int>(nextRandom(player) * std::ssize(pets));
    stock.push_back(offerFor(server, *pet));
    pets.erase(pet);
  }
  return stock;
}

bool isOfToday(const Player& player) {
  const Json store = player.state().value("_alchemy", Json());
  return !store.is_null() && store.at(REFRESH_STORE_EXPIRATION) == nextMidnight();
}

// Returns the player's store, with new stock if a day has begun since the last visit.
Json& storeOf(Session& session, const ServerObject& request) {
  if (request.getInteger(REFRESH_STORE_TYPE) != FUSION_SHOP)
    throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  const bool isOutdated = !isOfToday(*session.player);
  Json& store = session.player->state()["_alchemy"];
  if (isOutdated) {
    const int refreshCost = variableList(session.server, "fusionDustRefreshCost")[0];
    store = {{REFRESH_STORE_TYPE, FUSION_SHOP},
             {REFRESH_STORE_EXPIRATION, nextMidnight()},
             {REFRESH_STORE_REFRESH_COST, refreshCost},
             {REFRESH_STORE_REFRESH_COST_TYPE, FUSION_DUST},
             {REFRESH_STORE_ITEMS, newStock(session.server, *session.player)}};
  }
  return store;
}

// Adds the player's fusion dust to a reply.
Json withBalance(Session& session, Json reply) {
  reply[REFRESH_STORE_REFRESH_COST_ITEM] = countOf(*session.player, CURRENCY, FUSION_DUST);
  return reply;
}

Json getStore(Session& session, const ServerObject& request) {
  return withBalance(session, storeOf(session, request));
}

Json refresh(Session& session, const ServerObject& request) {
  // Don't charge for a refresh if the store restocked at midnight and the player hasn't seen the
  // new stock yet.
  if (!isOfToday(*session.player)) return getStore(session, request);

  Json& store = storeOf(session, request);
  pay(*session.player, {CURRENCY, FUSION_DUST, store.at(REFRESH_STORE_REFRESH_COST)},
      ErrorCode::INSUFFICIENT_REFRESH_SHOP);
  store[REFRESH_STORE_ITEMS] = newStock(session.server, *session.player);
  return withBalance(session, store);
}

// Returns the offer that the player wants to buy.
Json& requestedOffer(Session& session, const ServerObject& request) {
  const int id = request.getInteger(REFRESH_STORE_ITEM_ID);
  const int type = request.getInteger(REFRESH_STORE_ITEM_TYPE);
  for (Json& shelf : storeOf(session, request).at(REFRESH_STORE_ITEMS)) {
    Json& offer = shelf.at(REFRESH_STORE_ITEM);
    if (offer.at(REFRESH_STORE_ITEM_ID) == id && offer.at(REFRESH_STORE_ITEM_TYPE) == type)
      return offer;
  }
  throw Refusal{ErrorCode::INVALID_BUNDLE};
}

Json buy(Session& session, const ServerObject& request) {
  Json& offer = requestedOffer(session, request);
  if (offer.at(REFRESH_STORE_ITEM_IS_SOLD)) throw Refusal{ErrorCode::BUNDLE_SOLDOUT};
  pay(*session.player, {CURRENCY, FUSION_DUST, offer.at(REFRESH_STORE_ITEM_COST)},
      ErrorCode::INSUFFICIENT_REFRESH_SHOP);

  offer[REFRESH_STORE_ITEM_IS_SOLD] = true;
  const Item badges(offer.at(REFRESH_STORE_ITEM_TYPE), offer.at(REFRESH_STORE_ITEM_ID),
                    offer.at(REFRESH_STORE_ITEM_QTY));
  Json reply = give(session.server, *session.player, badges);
  reply.update(offer);
  return withBalance(session, reply);
}

const Answers answers{
    {ServerPlugin::REFRESH_STORE_DALC, RefreshStoreDALC::GET_REFRESH_STORE, getStore},
    {ServerPlugin::REFRESH_STORE_DALC, RefreshStoreDALC::DO_REFRESH_STORE_PURCHASE, refresh},
    {ServerPlugin::REFRESH_STORE_DALC, RefreshStoreDALC::DO_REFRESH_STORE_ITEM_PURCHASE, buy},
};

}  // namespace
}  // namespace localserver
