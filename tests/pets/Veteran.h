#pragma once

#include <gmock/gmock.h>

#include "tests/SharedServer.h"
#include "tests/pets/VeteranPets.h"
#include "ui/dialog/DialogManager.h"

// Logs in as the veteran. A test fails if the game reports an unexpected error.
class Veteran : public SharedServer {
 protected:
  Veteran() { game.login("veteran"); }
  void TearDown() override {
    game.wait(100);  // until pending pictures have loaded
    EXPECT_THAT(game.unseenFlaws(), testing::IsEmpty());
  }

  // Shows the object in the middle of the screen, above everything else.
  template <class T>
  static T& show(const Ref<T>& object) {
    const auto holder = make<GameSprite>();
    holder->standAtCenter();
    holder->addBG();
    DialogManager::showDialog(holder);
    return holder->add(object);
  }
};
