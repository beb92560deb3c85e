#pragma once

#include <string_view>

#include "localserver/Server.h"

namespace localserver {

// Types of items, numbered as in messages.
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

// Ids of some currencies.
enum { GOLD = 1, CREDITS, BATTLE_POINTS, EXPERIENCE, SPIRIT_STONES = 9, FUSION_DUST };

struct Item {
  int type = 0, id, count;
  int skin = 0;  // for pets only

  explicit Item(const pugi::xml_node& element);  // reads an <item> of the data files
  Item(int type, int id, int count, int skin = 0) : type(type), id(id), count(count), skin(skin) {}
  // False for pets and equipment, because each of them has a record of its own.
  bool stacks() const { return type != PET && type != EQUIPMENT; }
  Json toJson() const;
};

// Charges the player. Throws a Refusal with `error` if they don't have enough. The price can't be a
// pet or piece of equipment.
void pay(Player& player, const Item& price, int error);
// Charges gold or diamonds. Throws a Refusal with the error code for that currency.
void pay(Player& player, const Item& price);
void payGold(Player& player, int gold);
int countOf(Player& player, int type, int id);

// Points that refill over time up to a maximum, such as energy.
struct Refill {
  std::string_view amountKey, clockKey;  // keys in the player's state
  const char *maximum, *interval;        // names of variables in VariableBook.xml
  int error;                             // error code if there are too few points
};
extern const Refill ENERGY, TOKENS, TICKETS, BOSS_TICKETS;

// Adds the points that are due, and returns the new amount and clock for the reply.
Json refill(const Server& server, Player& player, const Refill& kind);
// Calls refill() and then subtracts `count` points. Throws a Refusal if there are too few.
Json spend(const Server& server, Player& player, const Refill& kind, int count);
// Returns points that were spent, even if the player then has more than the maximum.
void refund(const Server& server, Player& player, const Refill& kind, int count);

// Gives an item to the player. Returns its entry for the ITEM_LIST of a reply. Pets and pieces of
// equipment are given one at a time, so their count must be 1.
Json give(const Server& server, Player& player, const Item& item);

// Returns the entry that give() would return, without giving the item to anybody.
Json preview(const Server& server, const Item& item);

// True if players can own this item. For pets and equipment, this depends on the current data
// files.
bool isKnown(const Server& server, const Item& item);
// Throws a Refusal if one of the items has a misspelt type, or is a pet or piece of equipment that
// isn't in the data files.
void requireKnown(const Server& server, const pugi::xml_node& items);
// True if the record exists and its items have no misspelt types. Automatic rewards wait until this
// is true.
bool isReadable(const pugi::xml_node& record);

// Adds the items of an element to a list, and merges those that stack.
void addItems(std::vector<Item>& items, const pugi::xml_node& element);

// Returns a reply with the given items and the player's new amounts of gold and diamonds.
Json withTotals(const Player& player, const Json& given);

// Returns a new pet at level 1, without an owner.
Json petRecord(const Server& server, int id, int skin = 0);

// Updates the highest level, fusion and training that the player has reached with this kind of pet.
void keepBest(Player& player, const Json& pet);

// Returns the player's piece of equipment with this uid. Throws a Refusal if there is no such
// piece.
Json& pieceOf(Player& player, int uid);
bool isWorn(const Player& player, int uid);
// Removes the piece of equipment with this uid. Throws a Refusal if there is no such piece.
void destroyPiece(Player& player, int uid);

// Returns a random number in the range [0, 1). Each player has their own sequence, which is the
// same on every machine.
double nextRandom(Player& player);

// These access a list that is indexed by id. Beyond the end of the list, numberAt() returns 0, and
// placeAt() extends the list with `unset`.
int numberAt(const Json& list, std::size_t index);
Json& placeAt(Json& list, std::size_t index, int unset = 0);
// Returns the entry whose `key` has this value. Null if there is none.
Json* findEntry(Json& list, std::string_view key, int number);
inline const Json* findEntry(const Json& list, std::string_view key, int number) {
  return findEntry(const_cast<Json&>(list), key, number);
}

}  // namespace localserver
