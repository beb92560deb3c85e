#pragma once

#include <map>
#include <memory>

#include "localserver/game/Guilds.h"
#include "tests/PlayTest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"

// Like PlayTest, but the veteran logs in only once for all tests of a class, which is much faster.
// Before each test, the server restores the player's guild and all accounts, and the game returns
// to the home page. Tests must not change the clock, or what the game itself knows of the player's
// gold, items and pets.
class SharedGuildGame : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    shared = std::make_unique<Play>();
    shared->game.login("veteran");
    rememberServer();
  }
  static void TearDownTestSuite() { shared.reset(); }

  // Makes the current state of the server the one to restore.
  static void rememberServer() {
    guildAtStart = skywardens().view();
    playersAtStart.clear();
    for (auto& [id, player] : shared->game.server().accounts.players)
      playersAtStart[&player] = player.saved();
  }

  SharedGuildGame() {
    tellServer("lag 0");
    tellServer("silence off");
    game.untilGone("LoadingWindow");
    DialogManager::clearDialogs();
    game.unseenFlaws();  // forgets those of the previous test

    game.server().change([] {
      for (const auto& [player, state] : playersAtStart)
        if (player->saved() != state) player->state() = state;
      skywardens().state() = guildAtStart;
      skywardens().pushChange();
    });
    MenuScreen::current()->setPage(Page::PAGE_HOME);
    game.wait(600);  // otherwise the next click could count as the second of a double click
  }

  // Returns the player's guild.
  static localserver::Guild skywardens() {
    constexpr int id = 1;
    return localserver::Guild::find(shared->game.server(), id).value();
  }

  // These functions do the same as in PlayTest.
  static void tellServer(const std::string& command) { shared->tellServer(command); }
  static void play(const std::vector<std::string>& lines) { shared->play(lines); }
  static void push(const DALCAction& message,
                   const localserver::Json& data = localserver::Json::object()) {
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
  static inline localserver::Json guildAtStart;
  static inline std::map<localserver::Player*, localserver::Json> playersAtStart;
};
