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

const Refill ENERGY{CHARACTER_ENERGY, CHARACTER_ENERGY_MILLISECONDS, "energyMax", "energyCooldown",
                    ErrorCode::NOT_ENOUGH_ENERGY},
    TOKENS{CHARACTER_TOKENS, CHARACTER_TOKEN_MILLISECONDS, "tokenMax", "tokenCooldown",
           ErrorCode::NOT_ENOUGH_TOKENS},
    TICKETS{CHARACTER_TICKETS, CHARACTER_TICKET_MILLISECONDS, "ticketMax", "ticketCooldown",
            ErrorCode::NOT_ENOUGH_TICKETS},
    BOSS_TICKETS{CHARACTER_BOSS_TICKETS, CHARACTER_BOSS_TICKET_MILLISECONDS, "bossTicketMax",
                 "ticketCooldown", ErrorCode::NOT_ENOUGH_TICKETS};

namespace {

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

// Returns a reference to the player's amount of an item. If `server` is given, energy and similar
// points are refilled first.
Json& amountOf(Player& player, int type, int id, const Server* server = nullptr) {
  if (type == CURRENCY && id > 0 && id < std::ssize(counters)) {
    for (const Refill* kind : {&ENERGY, &TOKENS, &TICKETS})
      if (server && kind->amount == counters[id]) refill(*server, player, *kind);
    return player.state().at(counters[id]);
  }
  Json& stacks = player.state().at(CHARACTER_INVENTORY_ITEMS);
  for (Json& stack : stacks)
    if (stack.at(ITEM_TYPE) == type && stack.at(ITEM_ID) == id) return stack.at(ITEM_QTY);
  stacks.push_back(Item(type, id, 0).toJson());
  return stacks.back().at(ITEM_QTY);
}

// Raises the player's level according to their battle points.
void updateLevel(Json& player) {
  const auto needed = [](double level) {
    return 25 * (level - 1) * (level * level + 4 * level + 246) / 6;
  };
  const double points = player.at(CHARACTER_BPS);
  int level = player.at(CHARACTER_LEVEL);
  while (points >= needed(level + 1)) ++level;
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

Json pieceRecord(const Server& server, int id) {
  const pugi::xml_node definition = findEquipment(server, id);
  if (!definition) throw std::runtime_error("there is no equipment " + std::to_string(id));
  return {{EQUIPMENT_UID, 0},
          {EQUIPMENT_ID, id},
          {EQUIPMENT_QUALITY, XMLReader::integer(definition, "maxQuality", 100) * 4 / 5},
          {EQUIPMENT_GEMS, Json::array()}};
}

}  // namespace

Item::Item(const pugi::xml_node& element)
    : Item(ItemRef::getItemType(element.attribute("type").value()),
           element.attribute("id").as_int(), element.attribute("qty").as_int(1),
           element.attribute("skin").as_int()) {
  if (type == EQUIPMENT) count = 1;  // each piece has an entry of its own
}

Json Item::toJson() const { return {{ITEM_TYPE, type}, {ITEM_ID, id}, {ITEM_QTY, count}}; }

int countOf(Player& player, int type, int id) { return amountOf(player, type, id); }

Json petRecord(const Server& server, int id, int skin) {
  const pugi::xml_node definition = findPet(server, id);
  if (!definition) throw std::runtime_error("there is no pet " + std::to_string(id));
  Json pet = {{PET_UID, 0},
              {PET_ID, id},
              {PET_NAME, ""},
              {PET_LEVEL, 1},
              {PET_SKIN, skin},
              {PET_SKILL_SLOTS, Json::array()},
              {PET_EQUIPMENT_UIDS, Json::array()}};
  for (std::string_view key :
       {PET_EXP, PET_RANK, PET_FUSION, PET_TRAINING, PET_ATTACK_BONUS, PET_MAGIC_BONUS,
        PET_ARMOR_BONUS, PET_RESIST_BONUS, PET_HEALTH_BONUS, PET_LUCK_BONUS})
    pet[key] = 0;
  for (const pugi::xml_node& skill : definition.child("skills").children("skill"))
    pet[PET_SKILL_SLOTS].push_back(skill.attribute("id").as_int());
  return pet;
}

void keepBest(Player& player, const Json& pet) {
  const std::size_t id = pet.at(PET_ID);
  Json& best = player.state().at(PET_COLLECTION);
  for (const auto& [list, value] : {std::pair(PET_LEVELS, PET_LEVEL),
                                    {PET_FUSIONS, PET_FUSION},
                                    {PET_TRAINING, PET_TRAINING}}) {
    Json& kept = placeAt(best.at(list), id);
    kept = std::max(kept.get<int>(), pet.at(value).get<int>());
  }
}

void pay(Player& player, const Item& price, int error) {
  const Server* server = player.session ? &player.session->server : nullptr;
  Json& amount = amountOf(player, price.type, price.id, server);
  if (amount < price.count) throw Refusal{error};
  amount = amount.get<int>() - price.count;
}

void pay(Player& player, const Item& price) {
  pay(player, price, price.id == GOLD ? ErrorCode::NOT_ENOUGH_GOLD : ErrorCode::INSUFFICIENT_FUNDS);
}

void payGold(Player& player, int gold) { pay(player, {CURRENCY, GOLD, gold}); }

Json refill(const Server& server, Player& player, const Refill& refill) {
  return spend(server, player, refill, 0);
}

Json spend(const Server& server, Player& player, const Refill& refill, int count) {
  // If boss tickets have no maximum, use that of normal tickets.
  const int maximum = variable(server, refill.maximum, variable(server, TICKETS.maximum));
  const double interval = std::max(variable(server, refill.interval), 1000);

  const double now = Loop::wallClock();
  int amount = player.state().at(refill.amount);
  Json& dues = player.state().emplace("_due", Json::object()).first.value();
  // The time of the next point, which is at most one interval away even if the clock was set back.
  double due = std::min(dues.value(refill.amount, now + interval), now + interval);
  for (; amount < maximum && due <= now; due += interval) ++amount;
  if (amount >= maximum) due = now + interval;  // the interval starts when the first point is spent
  if (amount < count) throw Refusal{refill.error};

  player.state()[refill.amount] = amount - count;
  dues[refill.amount] = due;
  return {{refill.amount, amount - count}, {refill.clock, now - due}};
}

Json give(const Server& server, Player& player, const Item& item) {
  if (!isKnown(server, item))
    throw std::runtime_error("players can't have " + item.toJson().dump());
  Json given = item.toJson();
  if (item.type == PET) {
    given.update(addNumbered(player.state().at(CHARACTER_PETS), PET_UID,
                             petRecord(server, item.id, item.skin)));
    keepBest(player, given);
  } else if (item.type == EQUIPMENT) {
    given.update(addNumbered(player.state().at(CHARACTER_EQUIPMENT), EQUIPMENT_UID,
                             pieceRecord(server, item.id)));
  } else {
    Json& amount = amountOf(player, item.type, item.id, &server);
    constexpr int most = std::numeric_limits<int>::max();
    amount = std::min<std::int64_t>(amount.get<std::int64_t>() + item.count, most);
    updateLevel(player.state());
    if (item.type == CURRENCY && item.id == BATTLE_POINTS) offerStarterPacks(server, player);
  }
  if (item.type != CURRENCY)
    reportDeed(player, {item.type == PET ? Deed::GET_PET : Deed::GET_ITEM, item.count});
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
  for (const pugi::xml_node& element : items.children("item"))
    if (const Item item(element); item.type <= SHARD && !isKnown(server, item))
      throw Refusal{ErrorCode::ERROR_IN_CLAIMING_ITEM};
}

bool isReadable(const pugi::xml_node& record) {
  return record && !record.find_node([](const pugi::xml_node& each) {
    return each.name() == std::string_view("item") && Item(each).type == 0;
  });
}

void addItems(std::vector<Item>& items, const pugi::xml_node& element) {
  for (const pugi::xml_node& each : element.children("item")) {
    const Item item(each);
    const auto same = std::ranges::find_if(
        items, [&](const Item& other) { return other.type == item.type && other.id == item.id; });
    if (item.stacks() && same != items.end())
      same->count += item.count;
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
  return std::ranges::any_of(player.state().at(CHARACTER_PETS), [uid](const Json& pet) {
    return std::ranges::count(pet.at(PET_EQUIPMENT_UIDS), Json(uid)) > 0;
  });
}

double nextRandom(Player& player) {
  const int draws = player.state().value("_draws", 0);
  player.state()["_draws"] = draws + 1;
  std::seed_seq seed{player.id, draws};
  return std::mt19937(seed)() / 4294967296.0;
}

int numberAt(const Json& list, std::size_t index) {
  return index < list.size() ? list[index].get<int>() : 0;
}

Json& placeAt(Json& list, std::size_t index, int unset) {
  while (list.size() <= index) list.push_back(unset);
  return list[index];
}

Json* findEntry(Json& list, std::string_view key, int number) {
  const auto entry =
      std::ranges::find_if(list, [&](const Json& entry) { return entry.at(key) == number; });
  return entry == list.end() ? nullptr : &*entry;
}

}  // namespace localserver
