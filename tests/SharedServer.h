#pragma once

#include <cstdlib>
#include <filesystem>
#include <memory>

#include "localserver/simulation/Simulation.h"
#include "tests/PlayTest.h"
#include "tests/ServerSnapshot.h"
#include "tools/ScriptDate.h"

// Like PlayTest, but all tests of a class share one server, so each of them takes half the time.
// Before each test, the game starts again with its original settings, and the server restores the
// players, their friends, messages, mail and guilds. Tests must not change the game data.
class SharedServer : public PlayTest {
 protected:
  using Json = localserver::Json;

  static void SetUpTestSuite() {
    shared = std::make_shared<Driver>();
    snapshot = std::make_unique<ServerSnapshot>(shared->server());
  }
  static void TearDownTestSuite() {
    snapshot.reset();
    shared.reset();
  }

  SharedServer() : PlayTest(shared) {
    for (const char* command : {"lag 0", "silence off", "refuse 0", "drop"}) tellServer(command);
    Loop::setWallClock(SCRIPT_DATE);
    snapshot->restore();
    localserver::Simulation::reset();

    std::filesystem::remove_all(std::getenv("XDG_DATA_HOME"));  // the game's settings
    game.live = false;
    game.restart();
    game.unseenFlaws();  // forgets those of the previous test
  }

 private:
  static inline std::shared_ptr<Driver> shared;
  static inline std::unique_ptr<ServerSnapshot> snapshot;
};
