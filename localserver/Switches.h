#pragma once

#include <istream>
#include <stdexcept>

#include "localserver/Server.h"

namespace localserver {

// A command for scripts, which Server::control runs. `work` reads the words after the name. If it
// throws, its changes are undone and the script receives the error message.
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

// Reads a player from the next word: a login, "veteran" for veteran@local.test, or a name in the
// game.
Player& readPlayer(Server& server, std::istream& words);

}  // namespace localserver
