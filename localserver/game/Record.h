#pragma once

#include "localserver/Server.h"

namespace localserver {

// Returns the state of a new player, which is data/accounts/newcomer.json with these changes.
Json newPlayer(Server& server, int id, const Json& changes = Json::object());
// Returns the "state" of an account file. If the file names another one in "like", its state
// contains only the differences.
Json stateLike(const Server& server, const Json& account);

// Returns everything about the player for the reply to a log-in.
Json playerRecord(Server& server, Player& player);

// True if the text is valid as the name of a player or guild.
bool isName(const std::string& text);

int countStars(const Player& player);
// Returns the level of StarLevelBook.xml that the player's stars have reached.
pugi::xml_node starLevelOf(const Server& server, const Player& player);

// Returns the active potions in the format of the player's record.
Json runningBoosts(const Player& player);

}  // namespace localserver
