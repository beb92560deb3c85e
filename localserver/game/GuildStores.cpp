// The two stores of a guild's headquarters. Each player has their own stock, which depends on the
// levels of the buildings.
#include "dalcs/GuildDALC.h"
#include "localserver/game/Headquarters.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "model/item/ItemRef.h"

namespace localserver {

using namespace EsConstants;

namespace {

// The key of the stores' stock in a player's state.
constexpr const char* STORES = "_guildStores";
// The first refresh costs FIRST_FEE diamonds. Each further refresh doubles the price, up to
// DOUBLINGS times.
constexpr int FIRST_FEE = 10, DOUBLINGS = 4;

int slotsAt(const pugi::xml_node& book, int level) {
  return atLevel(book.child("slotSizes"), level).child("slotSize").attribute("size").as_int();
}

// Pets and equipment are sold one at a time, because a reply can describe only one.
Item itemOf(const pugi::xml_node& goods) {
  Item item(ItemRef::getItemType(goods.attribute("itemType").value()),
            goods.attribute("itemID").as_int(), goods.attribute("itemQty").as_int(1));
  if (!item.stacks()) item.count = 1;
  return item;
}

Json offerOf(const Server& server, const pugi::xml_node& goods, int slot) {
  const int diamonds = goods.attribute("diamonds").as_int();
  const Item price(CURRENCY, diamonds ? CREDITS : GOLD,
                   diamonds ? diamonds : goods.attribute("gold").as_int());
  return {{GUILD_STORE_ITEM_SLOT_ID, slot},
          {GUILD_STORE_ITEM_SOLD_OUT, false},
          {ITEM_DATA, preview(server, itemOf(goods))},
          {BUNDLE_PRICE, price.toJson()}};
}

// Higher levels of the building unlock more slots and more goods. Each slot prefers goods that were
// unlocked while it was the newest slot.
Json newStock(const Patron& patron, int store) {
  const pugi::xml_node book = buildingBook(patron.server, store);
  const int level = patron.levelOf(store);
  std::map<int, std::vector<pugi::xml_node>> goodsBySlots;
  for (const pugi::xml_node& upgrade : book.child("slotItems").children("upgrade"))
    if (const int from = upgrade.attribute("level").as_int(); from <= level)
      for (const pugi::xml_node& goods : upgrade.children("slotItem"))
        if (const Item item = itemOf(goods); isKnown(patron.server, item) && item.type != GRABBAG)
          goodsBySlots[slotsAt(book, from)].push_back(goods);

  Json stock = Json::array();
  // In the second round, fill the remaining slots with any goods that are left.
  for (int least : {0, slotsAt(book, level)})
    for (auto& [slots, goods] : goodsBySlots)
      while (std::ssize(stock) < std::max(slots, least) && !goods.empty()) {
        const auto drawn =
            goods.begin() + static_cast<int>(nextRandom(patron.player) * goods.size());
        stock.push_back(offerOf(patron.server, *drawn, std::ssize(stock)));
        goods.erase(drawn);
      }
  return stock;
}

bool isOfToday(const Json& store) {
  return !store.is_null() && store.at(GUILD_STORE_EXPIRATION_DATE) == nextMidnight();
}

Json& storedGoods(const Patron& patron, int store) {
  if (store != TRAINING && store != TRADING) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  return patron.player.state()[STORES][std::to_string(store)];
}

Json& storeOf(const Patron& patron, int store) {
  Json& today = storedGoods(patron, store);
  if (!isOfToday(today))
    today = {{GUILD_BUILDING_TYPE, store},
             {GUILD_STORE_EXPIRATION_DATE, nextMidnight()},
             {GUILD_STORE_REFRESH_COUNT, 0},
             {GUILD_STORE_ITEMS, newStock(patron, store)}};
  return today;
}

Json withDiamonds(const Player& player, Json reply) {
  reply[CHARACTER_CREDITS] = player.state().at(CHARACTER_CREDITS);
  return reply;
}

Json getStock(Session& session, const ServerObject& request) {
  return withDiamonds(*session.player,
                      storeOf(Patron::require(session), request.getInteger(GUILD_BUILDING_TYPE)));
}

Json restock(Session& session, const ServerObject& request) {
  const Patron patron = Patron::require(session);
  const int building = request.getInteger(GUILD_BUILDING_TYPE);
  // Don't charge for a refresh if the store restocked at midnight and the player hasn't seen the
  // new stock yet.
  if (!isOfToday(storedGoods(patron, building)))
    return withDiamonds(patron.player, storeOf(patron, building));
  Json& store = storeOf(patron, building);
  const int count = store.at(GUILD_STORE_REFRESH_COUNT);
  if (request.getInteger(GUILD_STORE_REFRESH_COUNT) != count)
    throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  pay(patron.player, {CURRENCY, CREDITS, FIRST_FEE << std::min(count, DOUBLINGS)});
  store[GUILD_STORE_REFRESH_COUNT] = count + 1;
  store[GUILD_STORE_ITEMS] = newStock(patron, building);
  return withDiamonds(patron.player, store);
}

// Returns the item or price in an offer. Throws a Refusal if it differs from the one in the
// request.
Item agreed(const Json& offer, const ServerObject& request, std::string_view key) {
  const ServerObject& seen = request.getObject(key);
  const Item item(seen.getInteger(ITEM_TYPE), seen.getInteger(ITEM_ID), seen.getInteger(ITEM_QTY));
  Json same = offer.at(key);  // may also contain the record of a pet or piece of equipment
  same.update(item.toJson());
  if (same != offer.at(key)) throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  return item;
}

Json buy(Session& session, const ServerObject& request) {
  const Patron patron = Patron::require(session);
  const int building = request.getInteger(GUILD_BUILDING_TYPE);
  const int slot = request.getInteger(GUILD_STORE_ITEM_SLOT_ID);
  Json& store = storeOf(patron, building);
  Json* offer = findEntry(store.at(GUILD_STORE_ITEMS), GUILD_STORE_ITEM_SLOT_ID, slot);
  if (!offer ||
      slot >= slotsAt(buildingBook(session.server, building), patron.rewardLevel(building)))
    throw Refusal{ErrorCode::GUILD_STORE_SLOT_NOT_AVAILABLE};
  const Item item = agreed(*offer, request, ITEM_DATA);
  const Item price = agreed(*offer, request, BUNDLE_PRICE);
  if (offer->at(GUILD_STORE_ITEM_SOLD_OUT))
    throw Refusal{ErrorCode::GUILD_STORE_SLOT_ALREADY_PURCHASED};
  pay(patron.player, price);
  (*offer)[GUILD_STORE_ITEM_SOLD_OUT] = true;

  Json reply = *offer;
  reply[ITEM_DATA] = giveRewards(session.server, patron.player, std::vector{item}).at(0);
  reply[CHARACTER_GOLD] = patron.player.state().at(CHARACTER_GOLD);
  reportDeed(patron.player, {.kind = Deed::USE_BUILDING, .building = building});
  return withDiamonds(patron.player, reply);
}

const Answers answers{
    {ServerPlugin::GUILD_DALC, GuildDALC::GET_GUILD_STORE_ITEMS, getStock},
    {ServerPlugin::GUILD_DALC, GuildDALC::FORCE_REFRESH_STORE_ITEMS, restock},
    {ServerPlugin::GUILD_DALC, GuildDALC::BUY_GUILD_STORE_ITEM, buy},
};

}  // namespace

Json stockMessage(const Patron& patron, int store) { return storeOf(patron, store); }

}  // namespace localserver
