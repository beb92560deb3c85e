#pragma once

#include "localserver/Server.h"

// Residents are players without a login, controlled by the server. They fill the world for somebody
// who plays alone. They act through actAs(), under the same rules as everybody else.
namespace localserver {

bool isResident(const Player& player);
// Returns all residents, from the weakest to the strongest.
std::vector<Player*> residents(Server& server);

// An action that each resident repeats every few seconds. Each turn is a separate change, so a
// Refusal undoes only that turn.
//
// In tests and scripts, habits are switched off. The command `residents on` switches them on, and
// `residents HABIT [PLAYER]` runs a habit once.
struct Habit {
  std::string name;
  int seconds;
  void (*turn)(Server& server, Player& resident);
};
using Habits = Table<Habit>;

// Returns true in one of `oneIn` turns on average, so that residents don't act at regular times.
// Always returns true while residents are switched off.
bool feelsLikeIt(const Server& server, int oneIn);
// Returns the next saying of this kind in data/accounts/sayings.json, with `name` in place of "%".
std::string nextSaying(Server& server, const char* kind, std::string_view name = "");
void sayToGuild(Server& server, Player& member, const std::string& text);

// The server calls addResidents() when it starts, and followHabits() every second.
void addResidents(Server& server);
void followHabits(Server& server);

}  // namespace localserver
