#pragma once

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

}  // namespace localserver
