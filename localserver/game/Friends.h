#pragma once

#include "localserver/Server.h"

namespace localserver {

// Throws a Refusal if there is no such player.
Player& playerWithId(Server& server, int id);
// Returns the player's id, name, player ID and guild, with the same keys as lists and chat
// messages.
Json whoIs(Server& server, const Player& player);

bool isOnline(const Player& player);  // always true for residents
bool areFriends(const Server& server, const Player& one, const Player& other);

// A stored list of other players, such as a player's friends, in the order in which they were
// added.
class Circle {
 public:
  constexpr explicit Circle(const char* name) : name_(name) {}

  std::vector<int> of(const Server& server, const Player& owner) const;
  bool has(const Server& server, const Player& owner, int id) const;
  // These return false if nothing has changed.
  bool add(Server& server, const Player& owner, int id) const;
  bool remove(Server& server, const Player& owner, int id) const;

 private:
  const char* name_;
};

}  // namespace localserver
