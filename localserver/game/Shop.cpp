#include "localserver/game/Shop.h"

#include <cmath>

#include "dalcs/BundleDALC.h"
#include "dalcs/CharacterDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/News.h"
#include "localserver/game/Progress.h"
#include "model/bundles/BundleBook.h"
#include "model/error/ErrorCode.h"
#include "model/shop/ShopBook.h"
#include "model/vip/VIPBook.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Text.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr int MOST_AT_ONCE = 999;
enum { PACK_OPEN, PACK_REDEEMED, PACK_CLOSED };

int vipLevelOf(const Player& player) { return player.state().value(CHARACTER_VIP_LEVEL, 0); }

pugi::xml_node findBundle(const Server& server, const Player& player, int id) {
  pugi::xml_node found;
  for (const pugi::xml_node& bundle : server.data.root("BundleBook.xml").children("bundle")) {
    const std::string_view variant = bundle.attribute("abtype").as_string("both");
    const bool theirs = variant == "both" || (variant == "even") == (player.id % 2 == 0);
    if (theirs && bundle.attribute("id").as_int() == id) found = bundle;
  }
  return found;
}

pugi::xml_node poolOf(const pugi::xml_node& pack, const Player& player) {
  return pack.child("pools").find_child_by_attribute("id", player.id % 2 == 0 ? "even" : "odd");
}

Json* packOf(Player& player, int id) {
  return findEntry(player.state().at(STARTER_PACK_OBJ), STARTER_PACK_ID, id);
}

// Limits

std::string_view limitKind(const pugi::xml_node& bundle) {
  return bundle.child("limit").attribute("type").as_string("none");
}

// Whether today is outside the period of a purchase at this time. Days begin at midnight UTC.
bool periodIsOver(const pugi::xml_node& bundle, double begun) {
  const double now = Loop::wallClock();
  const std::string_view kind = limitKind(bundle);
  if (kind == "none" || kind == "ever") return false;
  if (kind == "months") return dateText(begun).substr(0, 7) != dateText(now).substr(0, 7);
  const int days = std::max(bundle.child("limit").attribute("repeat").as_int(), 1);
  return std::abs(std::floor(now / DAY) - std::floor(begun / DAY)) >= days;
}

// Of the limit; for a free bag, of the free ones.
int buysLeft(Player& player, const Offer& offer) {
  const auto levels = XMLReader::elements(offer.record.child("limit"), "vip");
  const int limit = LevelValues(levels, "limit", "num").nonZeroAt(vipLevelOf(player));
  const Json* counter = findEntry(player.state().at(BUNDLE_OBJ), BUNDLE_ID, offer.id);
  return std::max(limit - (counter ? counter->at(BUNDLE_NUM_USED).get<int>() : 0), 0);
}

bool soldOut(Player& player, const Offer& offer, int count) {
  const std::string_view kind = limitKind(offer.record);
  return kind != "none" && kind != "freeperday" && buysLeft(player, offer) < count;
}

// Whether a tab or a banner shows it today.
bool onSale(const Server& server, const Player& player, const Offer& offer) {
  if (XMLReader::flag(offer.record, "guild") && !guildIdOf(player)) return false;
  const double now = Loop::wallClock();
  const auto shows = [&](const pugi::xml_node& item) {
    const ShopItemRef dates(item.attribute("endDate") ? item : item.parent());
    return item.attribute("id").as_int() == offer.id &&
           (!dates.isDated() || (dates.startDate() < now && now <= dates.endDate()));
  };
  return server.data.root("ShopBook.xml").find_node([&](const pugi::xml_node& node) {
    return node.name() == std::string_view("item") && shows(node);
  });
}

Json countPurchase(Player& player, const Offer& offer, int count) {
  Json& counters = player.state().at(BUNDLE_OBJ);
  if (!findEntry(counters, BUNDLE_ID, offer.id))
    counters.push_back({{BUNDLE_ID, offer.id}, {BUNDLE_NUM_USED, 0}});
  Json& counter = *findEntry(counters, BUNDLE_ID, offer.id);
  const int before = counter.at(BUNDLE_NUM_USED);
  if (before == 0) counter[BUNDLE_TIME] = Loop::wallClock();
  counter[BUNDLE_NUM_USED] = before + count;
  return counter;
}

// Contents

std::vector<pugi::xml_node> entriesOf(const Player& player, const Offer& offer) {
  const pugi::xml_node items = offer.record.child(offer.isPack() ? "view" : "items");
  const pugi::xml_node extras = withNumber(items, "level", vipLevelOf(player));
  std::vector<pugi::xml_node> entries;
  for (const pugi::xml_node& list : {items, extras})
    for (const pugi::xml_node& item : list.children("item")) entries.push_back(item);
  return entries;
}

bool isGrabBag(const Offer& offer) {
  return offer.record.attribute("type").value() == std::string_view("grabbag");
}

pugi::xml_node draw(Player& player, const std::vector<pugi::xml_node>& entries) {
  const auto weight = [](const pugi::xml_node& entry) {
    return entry.attribute("perc").as_double();
  };
  double left = 0;
  for (const pugi::xml_node& entry : entries) left += weight(entry);
  if (left == 0) return entries[static_cast<std::size_t>(chance(player) * entries.size())];
  left *= chance(player);
  for (const pugi::xml_node& entry : entries)
    if ((left -= weight(entry)) < 0) return entry;
  return entries.back();
}

// Nobody has a pet twice: all but the first one come as the badges that would summon them.
Item withoutTwins(const Server& server, Player& player, const Item& item) {
  if (item.type != PET) return item;
  if (!findEntry(player.state().at(CHARACTER_PETS), PET_ID, item.id))
    return {PET, item.id, 1, item.skin};
  const pugi::xml_node pet = findPet(server, item.id);
  countProgress(player, {.kind = Deed::GET_PET, .count = item.count});  // collected all the same
  return {SHARD, item.id, item.count * gradeOf(server, pet).attribute("shards").as_int()};
}

// The others hear of a pet of the two highest grades.
void boastOf(const Server& server, const Player& player, const Item& pet) {
  if (gradeOf(server, findPet(server, pet.id), 2)) return;
  tellOthers(server,
             {Notice::ITEM_OBTAINED, player, std::to_string(pet.id) + "," + std::to_string(PET)});
}

void giveOpened(const Server& server, Player& player, const Item& item, Json& given) {
  if (item.type != GRABBAG) {
    const Item gift = withoutTwins(server, player, item);
    if (gift.type == PET) boastOf(server, player, gift);
    given.push_back(give(server, player, gift));
    if (gift.type == PET && item.count > 1)
      giveOpened(server, player, {PET, item.id, item.count - 1}, given);
    return;
  }
  // A bag that was won holds what the one in the shop does.
  for (int i = 0; i < item.count; ++i)
    for (Json& content :
         giveContents(server, player, {item.id, findBundle(server, player, item.id)}))
      given.push_back(std::move(content));
}

Json addVipPoints(const Server& server, Player& player, int points) {
  const int total = player.state().value(CHARACTER_VIP_EXPERIENCE, 0) + points;
  int reached = vipLevelOf(player);
  for (const pugi::xml_node& level : server.data.root("VIPBook.xml").child("levels").children())
    if (level.attribute("rubiesNeeded").as_int() <= total)
      reached = std::max(reached, level.attribute("level").as_int());
  const Json vip = {{CHARACTER_VIP_EXPERIENCE, total}, {CHARACTER_VIP_LEVEL, reached}};
  player.state().update(vip);
  return vip;
}

// Answers

Json getCounters(Session& session, const ServerObject&) {
  renewShop(session.server, *session.player);
  return {{BUNDLE_OBJ, session.player->state().at(BUNDLE_OBJ)}};
}

Json canBuy(Session& session, const ServerObject& request) {
  const Offer offer = findOffer(session.server, *session.player, request.getInteger(BUNDLE_ID));
  return {{BUNDLE_RESULT, mayBuy(session.server, *session.player, offer)}};
}

// For a currency.
Json buy(Session& session, const ServerObject& request) {
  const Server& server = session.server;
  Player& player = *session.player;
  const Offer offer = findOffer(server, player, request.getInteger(BUNDLE_ID));
  const int count = request.getInteger(ITEM_QTY);
  const char* name = offer.cost().attribute("name").value();
  const pugi::xml_node currency =
      server.data.root("CurrencyBook.xml").child("currencies").find_child([=](auto& each) {
        return sameIgnoringCase(each.attribute("name").value(), name);
      });
  if (count < 1 || count > MOST_AT_ONCE) throw Refusal{ErrorCode::BAD_CLIENT_DATA};
  if (!currency || !onSale(server, player, offer)) throw Refusal{ErrorCode::INVALID_BUNDLE};
  if (!mayBuy(server, player, offer, count)) throw Refusal{ErrorCode::BUNDLE_SOLDOUT};

  const int free = limitKind(offer.record) == "freeperday" ? buysLeft(player, offer) : 0;
  const Item price(CURRENCY, currency.attribute("id").as_int(),
                   std::max(count - free, 0) * offer.cost().attribute("qty").as_int());
  pay(player, price);
  return deliver(server, player, offer, count);
}

const Answers answers{
    {ServerPlugin::BUNDLE_DALC, BundleDALC::UPDATE_BUNDLES, getCounters},
    {ServerPlugin::BUNDLE_DALC, BundleDALC::CAN_BUY, canBuy},
    {ServerPlugin::BUNDLE_DALC, BundleDALC::BUY_ITEM, buy},
};

}  // namespace

Offer findOffer(const Server& server, const Player& player, int id) {
  Offer offer{id, {}};
  if (offer.isPack()) {
    offer.record =
        poolOf(withId(server.data.root("StarterPackBook.xml"), id - Offer::FIRST_PACK), player);
  } else {
    offer.record = findBundle(server, player, id);
  }
  if (!offer.record)
    throw Refusal{offer.isPack() ? ErrorCode::INVALID_STARTER_PACK : ErrorCode::INVALID_BUNDLE};
  return offer;
}

bool mayBuy(const Server& server, Player& player, const Offer& offer, int count) {
  renewShop(server, player);
  if (!canDeliver(server, player, offer)) return false;
  if (!offer.isPack()) return onSale(server, player, offer) && !soldOut(player, offer, count);
  const Json* pack = packOf(player, offer.id - Offer::FIRST_PACK);
  return pack && pack->at(STARTER_PACK_STATUS) == PACK_OPEN;
}

bool canDeliver(const Server& server, const Player& player, const Offer& offer) {
  const std::vector<pugi::xml_node> entries = entriesOf(player, offer);
  const auto known = [&](const pugi::xml_node& entry) { return isKnown(server, Item(entry)); };
  return isGrabBag(offer) ? std::ranges::any_of(entries, known)
                          : std::ranges::all_of(entries, known);
}

Json giveContents(const Server& server, Player& player, const Offer& offer) {
  std::vector<pugi::xml_node> entries = entriesOf(player, offer);
  std::erase_if(entries, [&](const auto& entry) { return !isKnown(server, Item(entry)); });
  if (isGrabBag(offer) && !entries.empty()) entries = {draw(player, entries)};
  Json given = Json::array();
  for (const pugi::xml_node& entry : entries) giveOpened(server, player, Item(entry), given);
  return given;
}

Json giveRewards(const Server& server, Player& player, const pugi::xml_node& items) {
  const auto elements = items.children("item");
  return giveRewards(server, player, std::vector<Item>(elements.begin(), elements.end()));
}

Json giveRewards(const Server& server, Player& player, const std::vector<Item>& items) {
  Json given = Json::array();
  for (const Item& item : items)
    if (isKnown(server, item)) giveOpened(server, player, item, given);
  return given;
}

Json deliver(const Server& server, Player& player, const Offer& offer, int count) {
  renewShop(server, player);
  Json items = Json::array();
  for (int i = 0; i < count; ++i)
    for (Json& item : giveContents(server, player, offer)) items.push_back(std::move(item));

  Json reply = withTotals(player, items);
  if (!offer.isPack()) {
    reply.update(countPurchase(player, offer, count));
    const bool summon = offer.record.child("items").find_child_by_attribute("type", "pet");
    countProgress(player,
                  {.kind = Deed::BUY_BUNDLE, .count = count, .bundle = offer.id, .summon = summon});
  } else if (Json* pack = packOf(player, offer.id - Offer::FIRST_PACK)) {
    (*pack)[STARTER_PACK_STATUS] = PACK_REDEEMED;
    reply[STARTER_PACK_ID] = pack->at(STARTER_PACK_ID);
  }
  if (const int points = offer.record.attribute("vipExp").as_int())
    reply.update(addVipPoints(server, player, count * points));
  return reply;
}

double vipBonus(const Server& server, const Player& player, const char* type) {
  const pugi::xml_node levels = server.data.root("VIPBook.xml").child("levels");
  const VIPLevelData level(withNumber(levels, "level", vipLevelOf(player)));
  for (const VIPBonusData& bonus : level.bonuses())
    if (bonus.getIntType() == VIPBonusTypes::getType(type)) return bonus.multiplier;
  return 0;
}

void renewShop(const Server& server, Player& player) {
  // A counter stays when its period is over: it tells that the bundle was bought before.
  for (Json& counter : player.state().at(BUNDLE_OBJ))
    if (periodIsOver(findBundle(server, player, counter.at(BUNDLE_ID)), counter.at(BUNDLE_TIME)))
      counter[BUNDLE_NUM_USED] = 0;
  for (Json& pack : player.state().at(STARTER_PACK_OBJ))
    if (pack.at(STARTER_PACK_STATUS) == PACK_OPEN &&
        pack.at(STARTER_PACK_ENDTIME) <= Loop::wallClock() / 1000)
      pack[STARTER_PACK_STATUS] = PACK_CLOSED;
}

void offerStarterPacks(const Server& server, Player& player) {
  for (const pugi::xml_node& pack :
       server.data.root("StarterPackBook.xml").children("starterPack")) {
    const int id = pack.attribute("id").as_int();
    if (packOf(player, id) || !poolOf(pack, player) ||
        player.state().at(CHARACTER_LEVEL) < pack.attribute("level").as_int())
      continue;
    const double end = Loop::wallClock() + pack.attribute("hours").as_double() * HOUR;
    const Json offer = {{STARTER_PACK_ID, id},
                        {STARTER_PACK_STATUS, PACK_OPEN},
                        {STARTER_PACK_ENDTIME, std::floor(end / 1000)}};
    player.state().at(STARTER_PACK_OBJ).push_back(offer);
    push(player, ServerPlugin::CHARACTER_DALC, CharacterDALC::NEW_STARTERPACK, offer);
  }
}

}  // namespace localserver
