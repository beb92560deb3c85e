#pragma once

#include <memory>

#include "localserver/game/Guilds.h"
#include "tests/PlayTest.h"
#include "tests/ServerSnapshot.h"
#include "ui/dialog/DialogManager.h"
#include "ui/menu/MenuScreen.h"

// Like PlayTest, but the veteran logs in only once for all tests of a class, which is much faster.
// Before each test, the server restores the players and guilds, and the game returns to the home
// page. Tests must not change the clock, or what the game itself knows of the player's
// gold, items and pets.
class SharedGuildGame : public PlayTest {
 protected:
  static void SetUpTestSuite() {
    shared = std::make_shared<Driver>();
    shared->login("veteran");
    rememberServer();
  }
  static void TearDownTestSuite() {
    snapshot.reset();
    shared.reset();
  }

  // Makes the current state of the server the one to restore.
  static void rememberServer() { snapshot = std::make_unique<ServerSnapshot>(shared->server()); }

  SharedGuildGame() : PlayTest(shared) {
    tellServer("lag 0");
    tellServer("silence off");
    game.untilGone("LoadingWindow");
    DialogManager::clearDialogs();
    game.unseenFlaws();  // forgets those of the previous test

    snapshot->restore();
    game.server().change([] { skywardens().pushChange(); });
    MenuScreen::current()->setPage(Page::PAGE_HOME);
    game.wait(600);  // otherwise the next click could count as the second of a double click
  }

  // Returns the player's guild.
  static localserver::Guild skywardens() {
    constexpr int id = 1;
    return localserver::Guild::find(shared->server(), id).value();
  }

  static inline std::shared_ptr<Driver> shared;

 private:
  static inline std::unique_ptr<ServerSnapshot> snapshot;
};
