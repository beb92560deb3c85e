#pragma once

#include <string_view>

#include "localserver/Server.h"

namespace localserver {

// What a new player has: data/accounts/newcomer.json with these changes.
Json newPlayer(Server& server, int id, const Json& changes = Json::object());
// The "state" of a described account, laid over that of the file which it is "like".
Json stateLike(const Server& server, const Json& account);

// The reply to a log-in: everything about the player.
Json playerRecord(Server& server, Player& player);

// Whether it has the characters and the length of a name.
bool isName(const std::string& text);

int countStars(const Player& player);
// The level that the player's stars reach, from StarLevelBook.xml.
pugi::xml_node starLevelOf(const Server& server, const Player& player);

// The potions in force, as the record lists them.
Json runningBoosts(const Player& player);

// What grows by a point each so many milliseconds, up to a maximum.
struct Refill {
  std::string_view amount, clock;  // the player's keys
  const char *maximum, *interval;  // the names in VariableBook.xml
  int error;                       // when there is not enough
};
extern const Refill ENERGY, TOKENS, TICKETS, BOSS_TICKETS;

// Adds the points that are due, takes `spent` of them and gives the two keys for the reply.
Json refill(const Server& server, Player& player, const Refill& refill, int spent = 0);

}  // namespace localserver
