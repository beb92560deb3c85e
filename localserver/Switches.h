#pragma once

#include <istream>
#include <stdexcept>

#include "localserver/Server.h"

namespace localserver {

// A script command that Server::control() can run. `work` reads its arguments. If it throws, its
// changes are undone and the script receives the error message.
struct Switch {
  std::string name;
  void (*work)(Server& server, std::istream& words);
};
using Switches = Table<Switch>;

template <class T>
T readWord(std::istream& words) {
  T value;
  if (!(words >> value)) throw std::runtime_error("a value is missing");
  return value;
}

// Reads the next word and returns the player with that login or name. "veteran" is short for
// veteran@local.test.
Player& readPlayer(Server& server, std::istream& words);

}  // namespace localserver
