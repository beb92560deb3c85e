#pragma once

#include <istream>
#include <stdexcept>

#include "localserver/Server.h"

namespace localserver {

// The commands of Server::control, but for a few that reach into the server itself. Each file of
// game/ declares at file scope what sets the scene for its scripts:
//
//   static const Switches switches{{"give", giveItem}};
//
// A function gets the words behind its name. What it throws is told to the script, and takes its
// changes back.
class Switches {
 public:
  using Switch = void (*)(Server& server, std::istream& words);

  Switches(std::initializer_list<std::pair<std::string, Switch>> rows);
  static Switch find(const std::string& name);  // or none
};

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
