#pragma once

#include <string_view>

#include "localserver/Server.h"

namespace localserver {

// The kinds of item, numbered as in messages.
enum ItemType {
  PET = 1,
  MATERIAL,
  CURRENCY,
  SERVICE,
  CONSUMABLE,
  GRABBAG,
  SKIN,
  STARTERPACK,
  WELCOMEPACK,
  TIMED_MODIFIER,
  EQUIPMENT,
  GEM,
  RANK,
  SHARD
};

// The numbers of some currencies.
enum { GOLD = 1, CREDITS, BATTLE_POINTS, EXPERIENCE, SPIRIT_STONES = 9, FUSION_DUST };

struct Item {
  int type = 0, id, count;
  int skin = 0;  // of a pet

  explicit Item(const pugi::xml_node& element);  // an <item> of the data files
  Item(int type, int id, int count, int skin = 0) : type(type), id(id), count(count), skin(skin) {}
  // Each pet and each piece of equipment has a record of its own.
  bool stacks() const { return type != PET && type != EQUIPMENT; }
  Json toJson() const;
};

// Takes what is counted: everything but pets and equipment. Refused with this error when the player
// has less.
void pay(Player& player, const Item& price, int error);
// The same for gold or diamonds, each with an error of its own.
void pay(Player& player, const Item& price);
void payGold(Player& player, int gold);
int countOf(Player& player, int type, int id);

// What grows by a point each so many milliseconds, up to a maximum.
struct Refill {
  std::string_view amount, clock;  // the player's keys
  const char *maximum, *interval;  // the names in VariableBook.xml
  int error;                       // when there is not enough
};
extern const Refill ENERGY, TOKENS, TICKETS, BOSS_TICKETS;

// Adds the points that are due, and returns the new amount and clock for the reply.
Json refill(const Server& server, Player& player, const Refill& refill);
// Also subtracts `count` points, or gives them back if it is negative.
Json spend(const Server& server, Player& player, const Refill& refill, int count);

// Gives an item to the player and returns it as a reply lists it (ITEM_LIST); a pet or piece of
// equipment comes with its own keys.
Json give(const Server& server, Player& player, const Item& item);

// The same for what nobody owns yet. Without those keys a client can't read a pet or a piece.
Json preview(const Server& server, const Item& item);

// Of a kind that players here can have, and no pet or piece that the data lack: the staff may have
// uploaded others since.
bool isKnown(const Server& server, const Item& item);
// What a player collects is refused until the data have all of these pets and pieces, and no
// misspelt type. Kinds that nobody can have here are left out.
void requireKnown(const Server& server, const pugi::xml_node& items);
// What is paid unasked waits only until the data have its record, with no misspelt type in it.
bool isReadable(const pugi::xml_node& record);

// Adds the items of an element to others. What stacks becomes one item.
void addItems(std::vector<Item>& items, const pugi::xml_node& element);

// A reply that lists what was given, with the gold and diamonds that the player has after it.
Json withTotals(const Player& player, const Json& given);

// A pet of the catalogue at level 1 that nobody owns.
Json petRecord(const Server& server, int id, int skin = 0);

// Keeps the best level, fusion and training that a pet of this kind ever had.
void keepBest(Player& player, const Json& pet);

// The player's piece of equipment with this number. Refused when there is none.
Json& pieceOf(Player& player, int uid);
bool isWorn(const Player& player, int uid);

// A number from 0 up to 1. Each player has their own series, the same on every machine.
double nextRandom(Player& player);

// Lists by number are only as long as they need to be: what lies beyond reads as 0, and writing
// there fills the places before it with `unset`.
int numberAt(const Json& list, std::size_t index);
Json& placeAt(Json& list, std::size_t index, int unset = 0);
// The entry of a list whose key holds this number, or none.
Json* findEntry(Json& list, std::string_view key, int number);
inline const Json* findEntry(const Json& list, std::string_view key, int number) {
  return findEntry(const_cast<Json&>(list), key, number);
}

}  // namespace localserver
