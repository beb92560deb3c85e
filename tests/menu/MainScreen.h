#pragma once

#include <gmock/gmock.h>

#include "Droskans.h"
#include "tests/PlayTest.h"
#include "ui/menu/MenuOpeners.h"
#include "ui/menu/MenuScreen.h"

// Runs the whole game. Tests can replace its pages and windows.
class Hub : public PlayTest {
 protected:
  ~Hub() override { MenuOpeners::get() = openers_; }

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
  using PlayTest::push;
  void push(const std::string& line) {
    tellServer("push " + line);
    game.wait(100);
  }

 private:
  const MenuOpeners openers_ = MenuOpeners::get();
};
