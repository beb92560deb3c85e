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

constexpr int MAX_AT_ONCE = 999;
enum { PACK_OPEN, PACK_REDEEMED, PACK_CLOSED };

int vipLevelOf(const Player& player) { return player.state().value(CHARACTER_VIP_LEVEL, 0); }

pugi::xml_node findBundle(const Server& server, const Player& player, int id) {
  pugi::xml_node found;
  for (const pugi::xml_node& bundle : server.data.root("BundleBook.xml").children("bundle"))
    if (bundle.attribute("id").as_int() == id && Offer{id, bundle}.isFor(player)) found = bundle;
  return found;
}

// Returns the contents of a starter pack in the player's variant of the shop, or an empty node if
// the pack isn't sold there.
pugi::xml_node poolOf(const pugi::xml_node& pack, const Player& player) {
  pugi::xml_node found;
  for (const pugi::xml_node& pool : pack.child("pools").children("pool"))
    if (Offer{0, pool}.isFor(player)) found = pool;
  return found;
}

Json* packOf(Player& player, int id) {
  return findEntry(player.state().at(STARTER_PACK_OBJ), STARTER_PACK_ID, id);
}

// Limits

BundleLimitRef limitOf(const pugi::xml_node& bundle) {
  return BundleLimitRef::fromXML(bundle.child("limit"));
}

// Returns the month of a time, such as "2024-05".
std::string monthOf(double time) { return dateText(time).substr(0, 7); }

// True if the purchase limit has been reset since the time `begun`. Days begin at midnight UTC.
bool periodIsOver(const pugi::xml_node& bundle, double begun) {
  const BundleLimitRef limit = limitOf(bundle);
  if (limit.limitType == BundleLimitType::NONE || limit.limitType == BundleLimitType::EVER)
    return false;

  const double now = Loop::wallClock();
  if (limit.limitType == BundleLimitType::MONTHS) return monthOf(begun) != monthOf(now);

  // The shop calls the limit DAYS "per day", whatever its `repeat` is.
  const int days = limit.limitType == BundleLimitType::DAYS ? 1 : std::max(limit.repeat, 1);
  const double daysPassed = std::floor(now / DAY) - std::floor(begun / DAY);
  // The number is negative if the machine's clock was ahead when the period began.
  return std::abs(daysPassed) >= days;
}

// Returns how many more units the player may buy. For an offer that is free a few times a day,
// returns how many free units are left.
int buysLeft(Player& player, const Offer& offer) {
  const int limit = limitOf(offer.record).getNum(vipLevelOf(player));
  const Json* counter = findEntry(player.state().at(BUNDLE_OBJ), BUNDLE_ID, offer.id);
  const int bought = counter ? counter->at(BUNDLE_NUM_USED).get<int>() : 0;
  return std::max(limit - bought, 0);
}

bool soldOut(Player& player, const Offer& offer, int count) {
  return limitOf(offer.record).removableLimit() && buysLeft(player, offer) < count;
}

// True if an <item> in ShopBook.xml is visible now. If it has no dates, those of its tab apply.
bool isShownNow(const pugi::xml_node& item) {
  const ShopItemRef dates(item.attribute("endDate") ? item : item.parent());
  const double now = Loop::wallClock();
  return !dates.isDated() || (dates.startDate() < now && now <= dates.endDate());
}

// True if a tab or banner of the shop shows the offer today.
bool onSale(const Server& server, const Player& player, const Offer& offer) {
  const bool membersOnly = XMLReader::flag(offer.record, "guild");
  if (membersOnly && !guildIdOf(player)) return false;

  return server.data.root("ShopBook.xml").find_node([&](const pugi::xml_node& node) {
    return node.name() == std::string_view("item") && node.attribute("id").as_int() == offer.id &&
           isShownNow(node);
  });
}

// Adds `count` to the player's purchases of the offer, and returns the counter.
Json bookPurchase(Player& player, const Offer& offer, int count) {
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

// True if an <item> of a starter pack is only a picture, which players don't receive.
bool isPicture(const pugi::xml_node& element) {
  const Item item(element);
  return item.type == 0 && item.id == 0;
}

// Returns the items of the offer, including those for the player's VIP level.
std::vector<pugi::xml_node> entriesOf(const Player& player, const Offer& offer) {
  const char* listName = offer.isPack() ? "view" : "items";
  const pugi::xml_node items = offer.record.child(listName);
  const pugi::xml_node extras = withNumber(items, "level", vipLevelOf(player));

  std::vector<pugi::xml_node> entries;
  for (const pugi::xml_node& list : {items, extras})
    for (const pugi::xml_node& element : list.children("item")) entries.push_back(element);
  if (offer.isPack()) std::erase_if(entries, isPicture);
  return entries;
}

// Returns how many of the contents are drawn at random, or 0 if the player gets all of them.
int drawsOf(const Offer& offer) {
  constexpr std::string_view bag = "grabbag";
  if (offer.record.name() == bag) return std::max(offer.record.attribute("roll").as_int(), 1);

  const bool isBundleWithDraw = offer.record.attribute("type").value() == bag;
  return isBundleWithDraw ? 1 : 0;
}

// Returns the contents of a grab bag. An empty grab bag has the contents of the bundle with the
// same id. `bags` are the grab bags that contain this one. It is added to them in Offer::bags.
Offer contentsOf(const Server& server, const Player& player, int bag, std::vector<int> bags) {
  bags.push_back(bag);
  Offer offer{bag, withId(server.data.root("GrabBagBook.xml"), bag), std::move(bags)};
  if (entriesOf(player, offer).empty()) offer.record = findBundle(server, player, bag);
  return offer;
}

// True if an item of the offer can be given to players. Grab bags can be nested up to three deep,
// but never contain themselves.
bool canGive(const Server& server, const Player& player, const Offer& offer, const Item& item) {
  if (item.type != GRABBAG) return isKnown(server, item);

  constexpr std::size_t MAX_DEPTH = 3;
  const bool containsItself = std::ranges::count(offer.bags, item.id) > 0;
  if (offer.bags.size() >= MAX_DEPTH || containsItself) return false;

  // These contents have one more entry in `bags`, so the depth grows with each call.
  const Offer contents = contentsOf(server, player, item.id, offer.bags);
  return canDeliver(server, player, contents);
}

// Draws one of the entries. Their "perc" is how likely they are. If none has one, all are equally
// likely.
pugi::xml_node draw(Player& player, const std::vector<pugi::xml_node>& entries) {
  double total = 0;
  for (const pugi::xml_node& entry : entries) total += entry.attribute("perc").as_double();
  const double random = nextRandom(player);
  if (total == 0) return entries[static_cast<std::size_t>(random * entries.size())];

  double left = total * random;
  for (const pugi::xml_node& entry : entries) {
    left -= entry.attribute("perc").as_double();
    if (left < 0) return entry;
  }
  return entries.back();
}

// Draws this many times. The same entry can be drawn more than once.
std::vector<pugi::xml_node> drawRepeatedly(Player& player,
                                           const std::vector<pugi::xml_node>& entries, int draws) {
  std::vector<pugi::xml_node> drawn;
  for (int i = 0; i < draws; ++i) drawn.push_back(draw(player, entries));
  return drawn;
}

// Tells all other players about a new pet of the two highest grades.
void announcePet(const Server& server, Player& player, int id) {
  const bool isRare = !gradeOf(server, findPet(server, id), 2);
  if (!isRare) return;

  const std::string item = std::to_string(id) + "," + std::to_string(PET);
  tellOthers(server, {Notice::ITEM_OBTAINED, player, item});
}

// Gives the player badges instead of pets that they already own. Returns their entry for the reply.
Json giveBadges(const Server& server, Player& player, int pet, int count) {
  // These pets count for quests, too. For other pets, give() reports the deed.
  reportDeed(player, {.kind = Deed::GET_PET, .count = count});
  const int badgesPerPet = gradeOf(server, findPet(server, pet)).attribute("shards").as_int();
  return give(server, player, {SHARD, pet, count * badgesPerPet});
}

// Players can own only one pet of each kind, so duplicates turn into badges.
void givePets(const Server& server, Player& player, const Item& pet, Json& given) {
  const bool isOwned = findEntry(player.state().at(CHARACTER_PETS), PET_ID, pet.id);
  if (isOwned) {
    given.push_back(giveBadges(server, player, pet.id, pet.count));
    return;
  }

  announcePet(server, player, pet.id);
  given.push_back(give(server, player, {PET, pet.id, 1, pet.skin}));
  const int duplicates = pet.count - 1;
  if (duplicates > 0) given.push_back(giveBadges(server, player, pet.id, duplicates));
}

// Gives an item to the player, and adds what they receive to `given`. Opens grab bags, which can
// contain further ones. `outerBags` are those that have just been opened and contained this item.
void giveOpened(const Server& server, Player& player, const Item& item, Json& given,
                const std::vector<int>& outerBags = {}) {
  if (item.type == PET) {
    givePets(server, player, item, given);
  } else if (item.type == GRABBAG) {
    for (int i = 0; i < item.count; ++i) {
      const Offer bag = contentsOf(server, player, item.id, outerBags);
      const Json contents = giveContents(server, player, bag);
      given.insert(given.end(), contents.begin(), contents.end());
    }
  } else {
    given.push_back(give(server, player, item));
  }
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

// Requests

Json getCounters(Session& session, const ServerObject&) {
  renewShop(session.server, *session.player);
  return {{BUNDLE_OBJ, session.player->state().at(BUNDLE_OBJ)}};
}

Json canBuy(Session& session, const ServerObject& request) {
  const Offer offer = findOffer(session.server, *session.player, request.getInteger(BUNDLE_ID));
  return {{BUNDLE_RESULT, mayBuy(session.server, *session.player, offer)}};
}

pugi::xml_node findCurrency(const Server& server, const char* name) {
  const pugi::xml_node currencies = server.data.root("CurrencyBook.xml").child("currencies");
  return currencies.find_child([name](const pugi::xml_node& currency) {
    return sameIgnoringCase(currency.attribute("name").value(), name);
  });
}

// Charges the player for this many units, except those that are free.
void payFor(Player& player, const Offer& offer, int count, const Item& pricePerUnit) {
  const bool someAreFree = limitOf(offer.record).limitType == BundleLimitType::FREEPERDAY;
  const int freeUnits = someAreFree ? buysLeft(player, offer) : 0;
  // Pay for each unit separately, because the total could overflow. If the player can't afford all
  // of them, the Refusal undoes the earlier payments.
  for (int unit = freeUnits; unit < count; ++unit) pay(player, pricePerUnit);
}

// Buys something for an in-game currency. Starter packs can't be bought this way.
Json buy(Session& session, const ServerObject& request) {
  const Server& server = session.server;
  Player& player = *session.player;
  const int id = request.getInteger(BUNDLE_ID), count = request.getInteger(ITEM_QTY);
  if (count < 1 || count > MAX_AT_ONCE) throw Refusal{ErrorCode::BAD_CLIENT_DATA};

  const Offer offer{id, findBundle(server, player, id)};
  const pugi::xml_node currency = findCurrency(server, offer.cost().attribute("name").value());
  if (!currency || offer.costsMoney() || !onSale(server, player, offer))
    throw Refusal{ErrorCode::INVALID_BUNDLE};
  if (!mayBuy(server, player, offer, count)) throw Refusal{ErrorCode::BUNDLE_SOLDOUT};

  const Item price(CURRENCY, currency.attribute("id").as_int(),
                   offer.cost().attribute("qty").as_int());
  payFor(player, offer, count, price);
  return deliver(server, player, offer, count);
}

const Answers answers{
    {ServerPlugin::BUNDLE_DALC, BundleDALC::UPDATE_BUNDLES, getCounters},
    {ServerPlugin::BUNDLE_DALC, BundleDALC::CAN_BUY, canBuy},
    {ServerPlugin::BUNDLE_DALC, BundleDALC::BUY_ITEM, buy},
};

}  // namespace

bool Offer::isFor(const Player& player) const {
  // A pool of a starter pack has its variant as its id.
  const std::string_view variant = record.attribute(isPack() ? "id" : "abtype").value();
  const bool isForAll = !isPack() && (variant.empty() || variant == "both");
  if (isForAll) return true;

  const bool hasEvenId = player.id % 2 == 0;
  if (variant == "even") return hasEvenId;
  return !hasEvenId;  // all other variants, however they are called, are for odd ids
}

Offer findOffer(const Server& server, const Player& player, int id) {
  const int pack = std::max(id, 0) - Offer::FIRST_PACK;  // negative for a bundle
  pugi::xml_node record = poolOf(withId(server.data.root("StarterPackBook.xml"), pack), player);
  if (!record) record = findBundle(server, player, id);
  if (!record)
    throw Refusal{pack < 0 ? ErrorCode::INVALID_BUNDLE : ErrorCode::INVALID_STARTER_PACK};
  return {id, record};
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
  const auto isAvailable = [&](const pugi::xml_node& entry) {
    return canGive(server, player, offer, Item(entry));
  };
  // If the contents are drawn, giveContents() draws only from the items that are available.
  const bool someAreDrawn = drawsOf(offer) > 0;
  if (someAreDrawn) return std::ranges::any_of(entries, isAvailable);
  return !entries.empty() && std::ranges::all_of(entries, isAvailable);
}

Json giveContents(const Server& server, Player& player, const Offer& offer) {
  std::vector<pugi::xml_node> entries = entriesOf(player, offer);
  std::erase_if(entries, [&](const pugi::xml_node& entry) {
    return !canGive(server, player, offer, Item(entry));
  });

  const int draws = drawsOf(offer);
  const bool someAreDrawn = draws > 0 && !entries.empty();
  if (someAreDrawn) entries = drawRepeatedly(player, entries, draws);

  Json given = Json::array();
  for (const pugi::xml_node& entry : entries)
    giveOpened(server, player, Item(entry), given, offer.bags);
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

// Counts the purchase of a bundle. Returns the fields for the reply.
static Json closePurchase(Player& player, const Offer& bundle, int count) {
  const bool hasPet = bundle.record.child("items").find_child_by_attribute("type", "pet");
  reportDeed(player,
             {.kind = Deed::BUY_BUNDLE, .count = count, .bundle = bundle.id, .summon = hasPet});
  return bookPurchase(player, bundle, count);
}

// Marks a starter pack as bought. Returns the fields for the reply.
static Json closePack(Player& player, const Offer& offer) {
  Json* pack = packOf(player, offer.id - Offer::FIRST_PACK);
  if (!pack) return Json::object();  // it was never offered, but the player has a receipt for it
  (*pack)[STARTER_PACK_STATUS] = PACK_REDEEMED;
  return {{STARTER_PACK_ID, pack->at(STARTER_PACK_ID)}};
}

Json deliver(const Server& server, Player& player, const Offer& offer, int count) {
  renewShop(server, player);  // otherwise the purchase could count for a period that is over
  Json items = Json::array();
  for (int i = 0; i < count; ++i) {
    const Json contents = giveContents(server, player, offer);
    items.insert(items.end(), contents.begin(), contents.end());
  }

  Json reply = withTotals(player, items);
  if (offer.isPack())
    reply.update(closePack(player, offer));  // the count of a pack is always 1
  else
    reply.update(closePurchase(player, offer, count));

  const int vipPoints = offer.record.attribute("vipExp").as_int();
  if (vipPoints != 0) reply.update(addVipPoints(server, player, count * vipPoints));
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
  // Reset the counter instead of deleting it, because it shows that the bundle was bought before.
  for (Json& counter : player.state().at(BUNDLE_OBJ)) {
    const pugi::xml_node bundle = findBundle(server, player, counter.at(BUNDLE_ID));
    if (periodIsOver(bundle, counter.at(BUNDLE_TIME))) counter[BUNDLE_NUM_USED] = 0;
  }

  const double seconds = Loop::wallClock() / 1000;
  for (Json& pack : player.state().at(STARTER_PACK_OBJ)) {
    const bool isOpen = pack.at(STARTER_PACK_STATUS) == PACK_OPEN;
    if (isOpen && pack.at(STARTER_PACK_ENDTIME) <= seconds) pack[STARTER_PACK_STATUS] = PACK_CLOSED;
  }
}

void offerStarterPacks(const Server& server, Player& player) {
  const pugi::xml_node book = server.data.root("StarterPackBook.xml");
  for (const pugi::xml_node& pack : book.children("starterPack")) {
    const int id = pack.attribute("id").as_int();
    const bool wasOffered = packOf(player, id) != nullptr;
    const bool isTooEarly = player.state().at(CHARACTER_LEVEL) < pack.attribute("level").as_int();
    // Some packs are sold only in the other variant of the shop.
    const bool isSoldToPlayer = !poolOf(pack, player).empty();
    if (wasOffered || isTooEarly || !isSoldToPlayer) continue;

    const double end = Loop::wallClock() + pack.attribute("hours").as_double(48) * HOUR;
    const Json offer = {{STARTER_PACK_ID, id},
                        {STARTER_PACK_STATUS, PACK_OPEN},
                        {STARTER_PACK_ENDTIME, std::floor(end / 1000)}};
    player.state().at(STARTER_PACK_OBJ).push_back(offer);
    push(player, ServerPlugin::CHARACTER_DALC, CharacterDALC::NEW_STARTERPACK, offer);
  }
}

}  // namespace localserver
