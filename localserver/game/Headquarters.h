#pragma once

#include "localserver/game/Books.h"
#include "localserver/game/Guilds.h"

namespace localserver {

// Those that can be upgraded, numbered as in messages.
enum Building { HALL, TRAINING, TRADING, TREASURY, BUILDINGS };

// The building's element in its data file.
pugi::xml_node buildingBook(const Server& server, int building);
// The <upgrade> of a list in it that holds at a level: the highest that is not above it.
pugi::xml_node atLevel(const pugi::xml_node& list, int level);

// A player at the headquarters of their guild, or as a guest at those of the story guild, where
// everything is at its first level.
struct Patron {
  static std::optional<Patron> of(Server& server, Player& player);
  static Patron require(Session& session);  // refused for a player who is neither

  int levelOf(int building) const;
  // What the building has to offer is open to the patron as far as their reputation goes.
  int rewardLevel(int building) const;

  Server& server;
  Player& player;
  std::optional<Guild> guild;
};

// What a store has today, as a message tells it.
Json stockMessage(const Patron& patron, int store);

}  // namespace localserver
