#pragma once

#include "localserver/Server.h"

namespace localserver {

// Returns the state of a new player, which is data/accounts/newcomer.json with these changes.
Json newPlayer(Server& server, int id, const Json& changes = Json::object());
// Returns the initial state of a starting account. If the file has a "like", that is the name of
// another account file, whose state is used where this one has no value.
Json stateLike(const Server& server, const Json& account);

// Returns the record that the player receives when they log in. First gives them what has become
// due since their last login, such as new daily tasks.
Json playerRecord(Server& server, Player& player);

// True if the text is valid as the name of a player or guild.
bool isName(const std::string& text);

int countStars(const Player& player);
// Returns the highest level in StarLevelBook.xml for which the player has enough stars.
pugi::xml_node starLevelOf(const Server& server, const Player& player);

// Key in a player's state for their potions, each with its id and its "end".
constexpr const char* ACTIVE_POTIONS = "_boosts";
// Returns the potions that still have an effect, in the format of messages.
Json activePotions(const Player& player);

}  // namespace localserver
