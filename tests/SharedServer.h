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
class SharedServer : public testing::Test {
 protected:
  using Json = localserver::Json;

  static void SetUpTestSuite() {
    shared = std::make_unique<Play>();
    snapshot = std::make_unique<ServerSnapshot>(shared->game.server());
  }
  static void TearDownTestSuite() {
    snapshot.reset();
    shared.reset();
  }

  SharedServer() {
    for (const char* command : {"lag 0", "silence off", "refuse 0", "drop"}) tellServer(command);
    Loop::setWallClock(SCRIPT_DATE);
    snapshot->restore();
    localserver::Simulation::reset();

    std::filesystem::remove_all(std::getenv("XDG_DATA_HOME"));  // the game's settings
    game.restart();
    game.unseenFlaws();  // forgets those of the previous test
  }

  // These functions do the same as in PlayTest.
  static void play(const std::vector<std::string>& lines,
                   std::source_location from = std::source_location::current()) {
    shared->play(lines, from);
  }
  static void tellServer(const std::string& command) { shared->tellServer(command); }
  static void push(const DALCAction& message, const Json& data = Json::object()) {
    shared->push(message, data);
  }
  static void dismiss(const std::string& message) { shared->dismiss(message); }
  static TextField& field(const std::string& path) { return shared->field(path); }
  static std::string text(const std::string& path) { return shared->text(path); }

  struct Play : PlayTest {
    void TestBody() override {}
  };
  static inline std::unique_ptr<Play> shared;
  Driver& game = shared->game;

 private:
  static inline std::unique_ptr<ServerSnapshot> snapshot;
};
