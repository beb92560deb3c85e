#pragma once

#include "localserver/game/Books.h"
#include "localserver/game/Guilds.h"

namespace localserver {

// Buildings that can be upgraded, numbered as in messages.
enum Building { HALL, TRAINING, TRADING, TREASURY, BUILDINGS };

// Returns the building's element in its data file.
pugi::xml_node buildingBook(const Server& server, int building);
// Returns the entry for a level, or for the next lower level that has one.
pugi::xml_node atLevel(const pugi::xml_node& list, int level);

// A player who uses a guild's headquarters, either as a member or as a guest of the story guild.
struct Patron {
  static std::optional<Patron> of(Server& server, Player& player);
  static Patron require(Session& session);  // throws a Refusal if the player isn't a patron

  int levelOf(int building) const;
  // Returns the highest level whose rewards the patron can use, which also depends on their
  // reputation.
  int rewardLevel(int building) const;

  Server& server;
  Player& player;
  std::optional<Guild> guild;
};

// Returns today's stock of a store in the format of messages.
Json stockMessage(const Patron& patron, int store);

}  // namespace localserver
