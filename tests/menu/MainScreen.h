#pragma once

#include <gmock/gmock.h>

#include "Droskans.h"
#include "es/EsConstants.h"
#include "tests/SharedServer.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"

// Runs the whole game. Tests can replace its pages and windows.
class MainScreen : public SharedServer {
 protected:
  ~MainScreen() override {
    MenuOpeners::get() = openers_;
    game.setSize(800, 480);
  }

  static MenuScreen& menu() { return *MenuScreen::current(); }
  static MenuOpeners& openers() { return MenuOpeners::get(); }

  // Returns a simple view that can be found by its name.
  static Ref<GameSprite> standIn(const std::string& name) {
    const auto view = make<GameSprite>();
    view->name = name;
    view->graphics().fill(0, 1);
    view->graphics().rect(300, 200, 20, 20);
    return view;
  }

  // Logs in as the veteran on a phone, which has a back key.
  void loginOnPhone() {
    game.restart({{"platform", "1"}});
    game.login("veteran");
  }
  // A point on the home page where nothing can be clicked.
  static constexpr Point PLACE_WITHOUT_BUTTONS{250, 70};
  void pressBackKey() { game.key("F1"); }

  // Starts a short battle in the campaign. A transition leads from the main screen to the battle.
  void startBattle() { tellServer("fight veteran 1 0 3"); }  // isle, difficulty, node

  void finishBattle() {
    game.click("autoPlayBtn");
    game.until("nextBtn");
    game.click("nextBtn");
    game.untilGone("BattleScreen");
  }

  // Makes the account one that has finished the tutorial. The game receives this at the next login.
  void skipTutorial(const std::string& account) {
    const Json& finishedTutorial = game.account("veteran").state()[EsConstants::TUTORIAL_ALL_RAILS];
    game.account(account).state()[EsConstants::TUTORIAL_ALL_RAILS] = finishedTutorial;
  }

  // Changes a value in an account. The game receives it at the next login.
  void setValue(const std::string& account, std::string_view key, const localserver::Json& value) {
    tellServer("set " + account + " " + std::string(key) + " " + value.dump());
  }

 private:
  const MenuOpeners openers_ = MenuOpeners::get();
};
