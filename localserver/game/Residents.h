#pragma once

#include "localserver/Server.h"

// Residents are players without a login, controlled by the server. They fill the world for somebody
// who plays alone. They act through actAs(), under the same rules as everybody else.
namespace localserver {

bool isResident(const Player& player);
// Returns all residents, from the weakest to the strongest.
std::vector<Player*> residents(Server& server);

// Something that each resident does by themselves every few seconds. Each turn is a change of its
// own, so a Refusal undoes only that turn.
//
// In tests and scripts, residents are switched off until the command `residents on`. There,
// `residents HABIT [PLAYER]` runs a habit once, for all residents or only for one.
struct Habit {
  std::string name;
  int seconds;
  void (*turn)(Server& server, Player& resident);
};
using Habits = Table<Habit>;

// Returns true in one of `oneIn` turns on average, so that residents don't act at regular times.
// Always returns true while residents are switched off.
bool feelsLikeIt(const Server& server, int oneIn);
// Returns the next text of this kind in data/accounts/sayings.json, with `name` in place of "%".
std::string nextSaying(Server& server, const char* kind, std::string_view name = "");
void sayToGuild(Server& server, Player& member, const std::string& text);

// Called by the server when it starts, and then every second.
void addResidents(Server& server);
void followHabits(Server& server);

}  // namespace localserver
