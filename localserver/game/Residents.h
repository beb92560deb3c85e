#pragma once

#include "localserver/Server.h"

// Stored players without a log-in, so that somebody who plays alone finds a living world. They act
// by actAs(), under the same rules as everybody.
namespace localserver {

bool isResident(const Player& player);
// From the weakest to the strongest.
std::vector<Player*> residents(Server& server);

// What residents do by themselves: every so many seconds each gets a turn, as a change of its own,
// so a Refusal takes back that turn alone. In tests and scripts they rest until the switch
// `residents on`; `residents befriend` gives each one turn at that habit now, and `residents
// befriend Pip` only that one.
struct Habit {
  std::string name;
  int seconds;
  void (*turn)(Server& server, Player& resident);
};
using Habits = Table<Habit>;

// True in one of so many turns, so that they do not act by the clock; always while they rest.
bool feelsLikeIt(const Server& server, int oneIn);
// The next of this kind in data/accounts/sayings.json, with the name in place of its "%".
std::string nextSaying(Server& server, const char* kind, std::string_view name = "");
void sayToGuild(Server& server, Player& member, const std::string& text);

// For the server itself: at its start, and each second.
void addResidents(Server& server);
void followHabits(Server& server);

}  // namespace localserver
