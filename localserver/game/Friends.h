#pragma once

#include "localserver/Server.h"

namespace localserver {

// Refused when there is none.
Player& playerWithId(Server& server, int id);
// Id, name, player ID and guild, as lists and lines tell them.
Json whoIs(Server& server, const Player& player);

bool isOnline(const Player& player);  // residents always are
bool areFriends(const Server& server, const Player& one, const Player& other);

// A set of players that a player keeps under a name, such as those whom they ignore. The ids stand
// in the order in which they came.
class Circle {
 public:
  constexpr explicit Circle(const char* name) : name_(name) {}

  std::vector<int> of(const Server& server, const Player& owner) const;
  bool has(const Server& server, const Player& owner, int id) const;
  // Each tells whether it has changed anything.
  bool add(Server& server, const Player& owner, int id) const;
  bool remove(Server& server, const Player& owner, int id) const;

 private:
  const char* name_;
};

}  // namespace localserver
