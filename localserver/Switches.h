#pragma once

#include <istream>
#include <stdexcept>

#include "localserver/Server.h"

namespace localserver {

// A command of Server::control that sets the scene for scripts. The function gets the words behind
// its name. What it throws is told to the script, and takes its changes back.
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

// The player whom the next word names: a log-in, "veteran" for veteran@local.test, or a name in the
// game.
Player& readPlayer(Server& server, std::istream& words);

}  // namespace localserver
