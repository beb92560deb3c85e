#pragma once

#include "localserver/Server.h"

// Stored players without a log-in, so that somebody who plays alone finds a living world. They act
// by actAs(), under the same rules as everybody.
namespace localserver {

bool isResident(const Player& player);
// From the weakest to the strongest.
std::vector<Player*> residents(Server& server);

// What residents do by themselves. Each file of game/ declares its own at file scope:
//
//   static const Habits habits{{"befriend", 3, acceptRequests}};
//
// Every so many seconds each resident gets a turn, as a change of its own: a Refusal takes back
// that turn alone. In tests and scripts they rest until the switch `residents on`; `residents
// befriend` gives each one turn at that habit now, and `residents befriend Pip` only that one.
class Habits {
 public:
  struct Row {
    const char* name;
    int seconds;
    void (*turn)(Server& server, Player& resident);
  };

  Habits(std::initializer_list<Row> rows);
};

// For the server itself: at its start, and each second.
void addResidents(Server& server);
void followHabits(Server& server);

}  // namespace localserver
