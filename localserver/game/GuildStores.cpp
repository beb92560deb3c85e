// The two stores of a guild's headquarters. Each player has their own stock, which depends on the
// levels of the buildings.

#include <ranges>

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

Item priceOf(const pugi::xml_node& goods) {
  const int diamonds = goods.attribute("diamonds").as_int();
  if (diamonds != 0) return {CURRENCY, CREDITS, diamonds};
  return {CURRENCY, GOLD, goods.attribute("gold").as_int()};
}

Json offerOf(const Server& server, const pugi::xml_node& goods, int slot) {
  return {{GUILD_STORE_ITEM_SLOT_ID, slot},
          {GUILD_STORE_ITEM_SOLD_OUT, false},
          {ITEM_DATA, preview(server, itemOf(goods))},
          {BUNDLE_PRICE, priceOf(goods).toJson()}};
}

bool canBeSold(const Server& server, const pugi::xml_node& goods) {
  const Item item = itemOf(goods);
  return isKnown(server, item) && item.type != GRABBAG;
}

using Goods = std::vector<pugi::xml_node>;
// Goods by the number of slots that the store had when they were unlocked.
using GoodsBySlotCount = std::map<int, Goods>;

// Returns everything that a store of this level can sell.
GoodsBySlotCount unlockedGoods(const Server& server, int store, int level) {
  const pugi::xml_node book = buildingBook(server, store);
  GoodsBySlotCount unlocked;
  for (const pugi::xml_node& upgrade : book.child("slotItems").children("upgrade")) {
    const int unlockLevel = upgrade.attribute("level").as_int();
    if (unlockLevel > level) continue;

    const int slotCount = slotsAt(book, unlockLevel);
    for (const pugi::xml_node& goods : upgrade.children("slotItem"))
      if (canBeSold(server, goods)) unlocked[slotCount].push_back(goods);
  }
  return unlocked;
}

pugi::xml_node takeRandom(Player& player, Goods& goods) {
  const auto chosen = goods.begin() + static_cast<int>(nextRandom(player) * goods.size());
  const pugi::xml_node taken = *chosen;
  goods.erase(chosen);
  return taken;
}

// Adds random goods to the stock until it fills this many slots or no goods are left.
void fillSlots(const Patron& patron, Json& stock, int slotCount, Goods& goods) {
  while (std::ssize(stock) < slotCount && !goods.empty()) {
    const pugi::xml_node next = takeRandom(patron.player, goods);
    stock.push_back(offerOf(patron.server, next, std::ssize(stock)));
  }
}

// Returns random goods for all slots. Higher levels of the store have more slots and more goods.
Json newStock(const Patron& patron, int store) {
  const int level = patron.levelOf(store);
  GoodsBySlotCount unlocked = unlockedGoods(patron.server, store, level);

  // First give each slot goods that were unlocked while it was the newest slot.
  Json stock = Json::array();
  for (auto& [slotsThen, goods] : unlocked) fillSlots(patron, stock, slotsThen, goods);

  // If there weren't enough of them, use any goods for the remaining slots.
  const int slotsNow = slotsAt(buildingBook(patron.server, store), level);
  for (Goods& remainingGoods : unlocked | std::views::values)
    fillSlots(patron, stock, slotsNow, remainingGoods);
  return stock;
}

bool isOfToday(const Json& store) {
  return !store.is_null() && store.at(GUILD_STORE_EXPIRATION_DATE) == nextMidnight();
}

// Returns the store's latest stock, which may be from an earlier day, or null if there is none.
Json& latestStock(const Patron& patron, int store) {
  if (store != TRAINING && store != TRADING) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  return patron.player.state()[STORES][std::to_string(store)];
}

// Returns today's stock. Restocks the store if that hasn't happened since midnight.
Json& todaysStock(const Patron& patron, int store) {
  Json& stock = latestStock(patron, store);
  if (isOfToday(stock)) return stock;

  stock = {{GUILD_BUILDING_TYPE, store},
           {GUILD_STORE_EXPIRATION_DATE, nextMidnight()},
           {GUILD_STORE_REFRESH_COUNT, 0},
           {GUILD_STORE_ITEMS, newStock(patron, store)}};
  return stock;
}

Json withDiamonds(const Player& player, Json reply) {
  reply[CHARACTER_CREDITS] = player.state().at(CHARACTER_CREDITS);
  return reply;
}

Json getStock(Session& session, const ServerObject& request) {
  const Patron patron = Patron::require(session);
  const int store = request.getInteger(GUILD_BUILDING_TYPE);
  return withDiamonds(patron.player, todaysStock(patron, store));
}

// Replaces today's stock for a fee. Throws a Refusal if `knownCount`, the number of refreshes that
// the client knows, is wrong.
void buyNewStock(const Patron& patron, int store, int knownCount) {
  Json& stock = todaysStock(patron, store);
  const int count = stock.at(GUILD_STORE_REFRESH_COUNT);
  if (knownCount != count) throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  const int fee = FIRST_FEE << std::min(count, DOUBLINGS);  // doubles with each refresh
  pay(patron.player, {CURRENCY, CREDITS, fee});

  stock[GUILD_STORE_REFRESH_COUNT] = count + 1;
  stock[GUILD_STORE_ITEMS] = newStock(patron, store);
}

// Refreshes the stock. This is free if the player hasn't seen today's stock yet, because
// todaysStock() then restocks the store anyway.
Json restock(Session& session, const ServerObject& request) {
  const Patron patron = Patron::require(session);
  const int store = request.getInteger(GUILD_BUILDING_TYPE);
  const bool hasSeenStock = isOfToday(latestStock(patron, store));
  if (hasSeenStock) buyNewStock(patron, store, request.getInteger(GUILD_STORE_REFRESH_COUNT));
  return withDiamonds(patron.player, todaysStock(patron, store));
}

// Returns the item or price that the client has seen in an offer. Throws a Refusal if the offer
// has changed since then.
Item requireUnchanged(const Json& offer, const ServerObject& request, std::string_view key) {
  const ServerObject& seen = request.getObject(key);
  const Item item(seen.getInteger(ITEM_TYPE), seen.getInteger(ITEM_ID), seen.getInteger(ITEM_QTY));

  // Compare only these fields, because the offer may also contain the record of a pet or piece of
  // equipment.
  const Json fields = item.toJson();
  for (const auto& [field, value] : fields.items())
    if (offer.at(key).value(field, Json()) != value) throw Refusal{ErrorCode::STALE_CLIENT_DATA};
  return item;
}

// Returns the offer in a slot. Throws a Refusal if the patron can't use that slot.
Json& offerInSlot(const Patron& patron, int store, int slot) {
  Json& offers = todaysStock(patron, store).at(GUILD_STORE_ITEMS);  // first checks `store`
  Json* offer = findEntry(offers, GUILD_STORE_ITEM_SLOT_ID, slot);
  const int slotCount = slotsAt(buildingBook(patron.server, store), patron.rewardLevel(store));
  if (!offer || slot >= slotCount) throw Refusal{ErrorCode::GUILD_STORE_SLOT_NOT_AVAILABLE};
  return *offer;
}

Json buy(Session& session, const ServerObject& request) {
  const Patron patron = Patron::require(session);
  Player& player = patron.player;
  const int store = request.getInteger(GUILD_BUILDING_TYPE);
  Json& offer = offerInSlot(patron, store, request.getInteger(GUILD_STORE_ITEM_SLOT_ID));
  const Item item = requireUnchanged(offer, request, ITEM_DATA);
  const Item price = requireUnchanged(offer, request, BUNDLE_PRICE);
  if (offer.at(GUILD_STORE_ITEM_SOLD_OUT))
    throw Refusal{ErrorCode::GUILD_STORE_SLOT_ALREADY_PURCHASED};

  pay(player, price);
  offer[GUILD_STORE_ITEM_SOLD_OUT] = true;
  Json reply = offer;
  const Json given = giveRewards(session.server, player, std::vector{item});
  reply[ITEM_DATA] = given.at(0);  // the stores sell only goods that give a single entry
  reportDeed(player, {.kind = Deed::USE_BUILDING, .building = store});

  reply[CHARACTER_GOLD] = player.state().at(CHARACTER_GOLD);
  return withDiamonds(player, reply);
}

const Answers answers{
    {ServerPlugin::GUILD_DALC, GuildDALC::GET_GUILD_STORE_ITEMS, getStock},
    {ServerPlugin::GUILD_DALC, GuildDALC::FORCE_REFRESH_STORE_ITEMS, restock},
    {ServerPlugin::GUILD_DALC, GuildDALC::BUY_GUILD_STORE_ITEM, buy},
};

}  // namespace

Json stockMessage(const Patron& patron, int store) { return todaysStock(patron, store); }

}  // namespace localserver
