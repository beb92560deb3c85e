#pragma once

#include <cstdlib>
#include <filesystem>
#include <map>
#include <memory>

#include "tests/PlayTest.h"
#include "tools/ScriptDate.h"

// Like PlayTest, but all tests of a class share one server, so each of them takes half the time.
// Before each test, the game starts again with its original settings, and the server restores the
// players, their friends, messages, mail and guilds. Tests must not change the game data.
class SharedServer : public testing::Test {
 protected:
  using Json = localserver::Json;

  static void SetUpTestSuite() {
    shared = std::make_unique<Play>();
    for (const auto& [id, player] : server().accounts.players) playersAtStart[id] = player.saved();
    for (const char* shelf : CHANGING_SHELVES) shelvesAtStart[shelf] = contentsOf(shelf);
  }
  static void TearDownTestSuite() {
    shared.reset();
    playersAtStart.clear();
  }

  SharedServer() {
    for (const char* command : {"lag 0", "silence off", "refuse 0", "drop"}) tellServer(command);
    Loop::setWallClock(SCRIPT_DATE);
    server().change(restore);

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
  using Records = std::map<Json, Json>;

  static constexpr const char* CHANGING_SHELVES[] = {
      "friends", "friendRequests", "gifts",     "ignored", "missed",     "whisperers", "overheard",
      "talks",   "mutes",          "chatRates", "guilds",  "guildChats", "mailboxes"};

  static localserver::Server& server() { return shared->game.server(); }

  static Records contentsOf(const std::string& shelf) {
    Records records;
    for (const auto& [id, record] : server().accounts.shelf(shelf).all()) records[id] = record;
    return records;
  }

  static void restore() {
    for (auto& [id, player] : server().accounts.players) {
      const Json& atStart = playersAtStart.at(id);
      if (player.saved() != atStart) player.state() = atStart;
    }
    for (const auto& [name, atStart] : shelvesAtStart) {
      localserver::Shelf& shelf = server().accounts.shelf(name);
      for (const auto& [id, record] : contentsOf(name)) shelf.erase(id);
      for (const auto& [id, record] : atStart) shelf.edit(id) = record;
    }
  }

  static inline std::map<int, Json> playersAtStart;
  static inline std::map<std::string, Records> shelvesAtStart;
};
