#include "localserver/game/Holdings.h"

#include <algorithm>
#include <limits>
#include <random>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "model/item/ItemRef.h"
#include "model/xml/XMLReader.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

const Refill ENERGY{.amountKey = CHARACTER_ENERGY,
                    .clockKey = CHARACTER_ENERGY_MILLISECONDS,
                    .maximum = "energyMax",
                    .interval = "energyCooldown",
                    .error = ErrorCode::NOT_ENOUGH_ENERGY};
const Refill TOKENS{.amountKey = CHARACTER_TOKENS,
                    .clockKey = CHARACTER_TOKEN_MILLISECONDS,
                    .maximum = "tokenMax",
                    .interval = "tokenCooldown",
                    .error = ErrorCode::NOT_ENOUGH_TOKENS};
const Refill TICKETS{.amountKey = CHARACTER_TICKETS,
                     .clockKey = CHARACTER_TICKET_MILLISECONDS,
                     .maximum = "ticketMax",
                     .interval = "ticketCooldown",
                     .error = ErrorCode::NOT_ENOUGH_TICKETS};
const Refill BOSS_TICKETS{.amountKey = CHARACTER_BOSS_TICKETS,
                          .clockKey = CHARACTER_BOSS_TICKET_MILLISECONDS,
                          .maximum = "bossTicketMax",
                          .interval = "ticketCooldown",
                          .error = ErrorCode::NOT_ENOUGH_TICKETS};

namespace {

// Key in a player's state for the times when the next points are due, by the key of their amount.
constexpr const char* NEXT_POINTS = "_due";

// Keys of currencies in the player's state, by currency id. All other currencies are in the
// inventory.
constexpr std::string_view counters[] = {"",
                                         CHARACTER_GOLD,
                                         CHARACTER_CREDITS,
                                         CHARACTER_BPS,
                                         CHARACTER_EXP,
                                         CHARACTER_ENERGY,
                                         CHARACTER_NUM_SPINS,
                                         CHARACTER_TOKENS,
                                         CHARACTER_TICKETS};

// Returns the key of a currency in the player's state, or an empty text for everything that is in
// the inventory.
std::string_view counterOf(int type, int id) {
  const bool hasCounter = type == CURRENCY && id > 0 && id < std::ssize(counters);
  return hasCounter ? counters[id] : "";
}

// Returns the player's amount of an item for reading and writing.
Json& editAmount(Player& player, int type, int id) {
  const std::string_view counter = counterOf(type, id);
  if (!counter.empty()) return player.state().at(counter);

  Json& stacks = player.state().at(CHARACTER_INVENTORY_ITEMS);
  for (Json& stack : stacks)
    if (stack.at(ITEM_TYPE) == type && stack.at(ITEM_ID) == id) return stack.at(ITEM_QTY);
  stacks.push_back(Item(type, id, 0).toJson());
  return stacks.back().at(ITEM_QTY);
}

// Adds the points that are due, if the item is a currency that refills over time.
void refillIfDue(const Server& server, Player& player, const Item& item) {
  for (const Refill* kind : {&ENERGY, &TOKENS, &TICKETS})
    if (kind->amountKey == counterOf(item.type, item.id)) refill(server, player, *kind);
}

// The player's points of one kind, and the time when they get the next one.
struct Points {
  int amount;
  double nextAt;
};

// Adds the points that are due at the time `now`.
void addDuePoints(Points& points, int maximum, double interval, double now) {
  while (points.amount < maximum && points.nextAt <= now) {
    ++points.amount;
    points.nextAt += interval;
  }
  // At the maximum, the interval starts only when a point is spent.
  if (points.amount >= maximum) points.nextAt = now + interval;
}

// Returns the battle points that a level requires, with the same formula as clients.
double pointsForLevel(double level) {
  return 25 * (level - 1) * (level * level + 4 * level + 246) / 6;
}

// Raises the player's level according to their battle points.
void updateLevel(Json& player) {
  const double points = player.at(CHARACTER_BPS);
  int level = player.at(CHARACTER_LEVEL);
  while (points >= pointsForLevel(level + 1)) ++level;
  player[CHARACTER_LEVEL] = level;
}

// Stores a new id in the record's field `key`, adds the record to the list, and returns it.
Json addNumbered(Json& list, std::string_view key, Json record) {
  int highest = 0;
  for (const Json& entry : list) highest = std::max(highest, entry.at(key).get<int>());
  record[key] = highest + 1;
  list.push_back(record);
  return record;
}

// Returns a new piece of equipment, which has four fifths of its maximum quality.
Json pieceRecord(const Server& server, int id) {
  const pugi::xml_node definition = findEquipment(server, id);
  if (!definition) throw std::runtime_error("there is no equipment " + std::to_string(id));

  return {{EQUIPMENT_UID, 0},
          {EQUIPMENT_ID, id},
          {EQUIPMENT_QUALITY, XMLReader::integer(definition, "maxQuality", 100) * 4 / 5},
          {EQUIPMENT_GEMS, Json::array()}};
}

void addToStack(const Server& server, Player& player, const Item& item) {
  refillIfDue(server, player, item);
  Json& amount = editAmount(player, item.type, item.id);
  const std::int64_t sum = amount.get<std::int64_t>() + item.count;
  amount = std::min<std::int64_t>(sum, std::numeric_limits<int>::max());

  const bool mayReachLevel = item.type == CURRENCY && item.id == BATTLE_POINTS;
  if (mayReachLevel) {
    updateLevel(player.state());
    offerStarterPacks(server, player);
  }
}

}  // namespace

Item::Item(const pugi::xml_node& element)
    : Item(ItemRef::getItemType(element.attribute("type").value()),
           element.attribute("id").as_int(), element.attribute("qty").as_int(1),
           element.attribute("skin").as_int()) {
  if (type == EQUIPMENT) count = 1;  // each piece has an entry of its own
}

Json Item::toJson() const { return {{ITEM_TYPE, type}, {ITEM_ID, id}, {ITEM_QTY, count}}; }

// Adds an empty stack to the inventory if the player has never had this item.
int countOf(Player& player, int type, int id) { return editAmount(player, type, id).get<int>(); }

Json petRecord(const Server& server, int id, int skin) {
  const pugi::xml_node definition = findPet(server, id);
  if (!definition) throw std::runtime_error("there is no pet " + std::to_string(id));

  Json skills = Json::array();
  for (const pugi::xml_node& skill : definition.child("skills").children("skill"))
    skills.push_back(skill.attribute("id").as_int());

  return {{PET_UID, 0},
          {PET_ID, id},
          {PET_NAME, ""},
          {PET_LEVEL, 1},
          {PET_SKIN, skin},
          {PET_SKILL_SLOTS, skills},
          {PET_EXP, 0},
          {PET_RANK, 0},
          {PET_FUSION, 0},
          {PET_TRAINING, 0},
          {PET_ATTACK_BONUS, 0},
          {PET_MAGIC_BONUS, 0},
          {PET_ARMOR_BONUS, 0},
          {PET_RESIST_BONUS, 0},
          {PET_HEALTH_BONUS, 0},
          {PET_LUCK_BONUS, 0},
          {PET_EQUIPMENT_UIDS, Json::array()}};
}

void keepBest(Player& player, const Json& pet) {
  const std::size_t id = pet.at(PET_ID);
  Json& collection = player.state().at(PET_COLLECTION);
  const auto keep = [&](std::string_view list, std::string_view value) {
    Json& best = placeAt(collection.at(list), id);
    best = std::max(best.get<int>(), pet.at(value).get<int>());
  };
  keep(PET_LEVELS, PET_LEVEL);
  keep(PET_FUSIONS, PET_FUSION);
  keep(PET_TRAINING, PET_TRAINING);  // the list has the same key as the value
}

void pay(Player& player, const Item& price, int error) {
  if (player.session) refillIfDue(player.session->server, player, price);
  Json& amount = editAmount(player, price.type, price.id);
  if (amount < price.count) throw Refusal{error};
  amount = amount.get<int>() - price.count;
}

void pay(Player& player, const Item& price) {
  const bool isGold = price.id == GOLD;
  pay(player, price, isGold ? ErrorCode::NOT_ENOUGH_GOLD : ErrorCode::INSUFFICIENT_FUNDS);
}

void payGold(Player& player, int gold) { pay(player, {CURRENCY, GOLD, gold}); }

Json refill(const Server& server, Player& player, const Refill& kind) {
  // If boss tickets have no maximum, use that of normal tickets.
  const int maximum = variable(server, kind.maximum, variable(server, TICKETS.maximum));
  const double interval = std::max(variable(server, kind.interval), 1000);
  const double now = Loop::wallClock();

  // The next point is at most one interval away, even if the clock was set back.
  const double latest = now + interval;
  const Json storedTimes = player.state().value(NEXT_POINTS, Json::object());
  const double nextAt = std::min(storedTimes.value(kind.amountKey, latest), latest);
  Points points{.amount = player.state().at(kind.amountKey), .nextAt = nextAt};
  addDuePoints(points, maximum, interval, now);

  player.state()[kind.amountKey] = points.amount;
  player.state()[NEXT_POINTS][kind.amountKey] = points.nextAt;
  // The client's clock counts from a negative number up to 0, when the next point is available.
  const double clientClock = now - points.nextAt;
  return {{kind.amountKey, points.amount}, {kind.clockKey, clientClock}};
}

Json spend(const Server& server, Player& player, const Refill& kind, int count) {
  Json reply = refill(server, player, kind);
  const int available = reply.at(kind.amountKey);
  if (available < count) throw Refusal{kind.error};

  const int left = available - count;
  player.state()[kind.amountKey] = left;
  reply[kind.amountKey] = left;
  return reply;
}

void refund(const Server& server, Player& player, const Refill& kind, int count) {
  const int available = refill(server, player, kind).at(kind.amountKey);
  player.state()[kind.amountKey] = available + count;
}

Json give(const Server& server, Player& player, const Item& item) {
  if (!isKnown(server, item))
    throw std::runtime_error("players can't have " + item.toJson().dump());

  // Pets and equipment are given one at a time, so their count is 1.
  Json given = item.toJson();
  if (item.type == PET) {
    Json& pets = player.state().at(CHARACTER_PETS);
    given.update(addNumbered(pets, PET_UID, petRecord(server, item.id, item.skin)));
    keepBest(player, given);
  } else if (item.type == EQUIPMENT) {
    Json& pieces = player.state().at(CHARACTER_EQUIPMENT);
    given.update(addNumbered(pieces, EQUIPMENT_UID, pieceRecord(server, item.id)));
  } else {
    addToStack(server, player, item);
  }

  if (item.type != CURRENCY) {
    const Deed::Kind kind = item.type == PET ? Deed::GET_PET : Deed::GET_ITEM;
    reportDeed(player, {.kind = kind, .count = item.count});
  }
  return given;
}

Json preview(const Server& server, const Item& item) {
  Json shown = item.toJson();
  if (item.type == PET) shown.update(petRecord(server, item.id, item.skin));
  if (item.type == EQUIPMENT) shown.update(pieceRecord(server, item.id));
  return shown;
}

bool isKnown(const Server& server, const Item& item) {
  if (item.type == PET) return findPet(server, item.id);
  if (item.type == EQUIPMENT) return findEquipment(server, item.id);
  return item.type > PET && item.type <= SHARD;
}

void requireKnown(const Server& server, const pugi::xml_node& items) {
  for (const pugi::xml_node& element : items.children("item")) {
    const Item item(element);
    const bool isItem = item.type <= SHARD;
    if (isItem && !isKnown(server, item)) throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};
  }
}

bool isReadable(const pugi::xml_node& record) {
  const auto isMisspelt = [](const pugi::xml_node& each) {
    return each.name() == std::string_view("item") && Item(each).type == 0;
  };
  return record && !record.find_node(isMisspelt);
}

void addItems(std::vector<Item>& items, const pugi::xml_node& element) {
  for (const pugi::xml_node& each : element.children("item")) {
    const Item item(each);
    const auto isSame = [&](const Item& other) {
      return other.type == item.type && other.id == item.id;
    };
    const auto stack = std::ranges::find_if(items, isSame);
    if (item.stacks() && stack != items.end())
      stack->count += item.count;
    else
      items.push_back(item);
  }
}

Json withTotals(const Player& player, const Json& given) {
  return {{ITEM_LIST, given},
          {CHARACTER_GOLD, player.state().at(CHARACTER_GOLD)},
          {CHARACTER_CREDITS, player.state().at(CHARACTER_CREDITS)}};
}

Json& pieceOf(Player& player, int uid) {
  Json* piece = findEntry(player.state().at(CHARACTER_EQUIPMENT), EQUIPMENT_UID, uid);
  if (!piece) throw Refusal{ErrorCode::INVALID_EQUIPMENT};
  return *piece;
}

bool isWorn(const Player& player, int uid) {
  for (const Json& pet : player.state().at(CHARACTER_PETS))
    if (std::ranges::count(pet.at(PET_EQUIPMENT_UIDS), Json(uid)) > 0) return true;
  return false;
}

void destroyPiece(Player& player, int uid) {
  Json& pieces = player.state().at(CHARACTER_EQUIPMENT);
  const std::size_t index = &pieceOf(player, uid) - &pieces[0];
  pieces.erase(index);
}

double nextRandom(Player& player) {
  const int draws = player.state().value("_draws", 0);
  player.state()["_draws"] = draws + 1;

  // Seed a new generator each time, so that only the number of draws has to be saved.
  std::seed_seq seed{player.id, draws};
  std::mt19937 generator(seed);
  constexpr double RANGE = 4294967296;  // the generator returns 32 bits
  return generator() / RANGE;
}

int numberAt(const Json& list, std::size_t index) {
  return index < list.size() ? list[index].get<int>() : 0;
}

Json& placeAt(Json& list, std::size_t index, int unset) {
  while (list.size() <= index) list.push_back(unset);
  return list[index];
}

Json* findEntry(Json& list, std::string_view key, int number) {
  for (Json& entry : list)
    if (entry.at(key) == number) return &entry;
  return nullptr;
}

}  // namespace localserver
