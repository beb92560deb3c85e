#pragma once

#include <gmock/gmock.h>

#include "localserver/simulation/Simulation.h"
#include "model/character/Character.h"
#include "tools/Driver.h"
#include "tools/Script.h"

// Runs the game on a simulated platform, and controls it with script commands.
class Playing {
 public:
  explicit Playing(int platform, const std::string& switches = "")
      : launch{{"platform", std::to_string(platform)}, {"switches", switches}},
        game(800, 480, {.launch = launch}) {}

  // Runs commands that are separated by semicolons.
  void play(const std::string& lines) {
    std::istringstream all(lines);
    for (std::string line; std::getline(all >> std::ws, line, ';');) Script(game, "").run(line);
  }

  // Sets how a service of the simulated platform responds from now on. The services and modes are
  // listed in Simulation.h.
  static void setService(const std::string& service, const std::string& mode) {
    ASSERT_EQ(localserver::Simulation::control(service + " " + mode), "ok");
  }

  // Logs the player in at the social network, although the game isn't waiting for it.
  void finishSocialLogIn() {
    setService("social", "ok");
    Device::current().sharing->authenticate("");
    game.wait(1000);
  }

  // Removes and returns the recorded device requests that contain this text.
  static std::vector<std::string> heard(const std::string& text) {
    std::vector<std::string> found, others;
    for (const std::string& entry : localserver::Simulation::journal()) {
      const bool matches = entry.find(text) != entry.npos;
      (matches ? found : others).push_back(entry);
    }
    localserver::Simulation::journal() = others;
    return found;
  }

  // Returns the analytics events with this ID that the server has received.
  std::vector<localserver::Json> tracked(const std::string& id) {
    std::vector<localserver::Json> found;
    for (const localserver::Json& event : game.server().web.analyticsEvents)
      if (event.at("event_id") == id) found.push_back(event);
    return found;
  }

  static Character& player() { return *Character::current(); }
  localserver::Json& onServer() { return game.server().accounts.players.at(player().id()).state(); }

  const Driver::Parameters launch;
  Driver game;
};
