#pragma once

#include <gmock/gmock.h>

#include "model/item/ItemBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"
#include "tests/PlayTest.h"
#include "ui/dialog/DialogManager.h"

// Logs in as the veteran. A test fails if the game reports an unexpected error.
class Veteran : public PlayTest {
 protected:
  enum { GLIMMOTH = 4, FERNFOX = 20, GLOOMGILL = 21, ORCHIDRA = 25, WARHOOF = 35, AURORIX = 36 };

  Veteran() { game.login("veteran"); }
  void TearDown() override {
    game.wait(100);  // until pending pictures have loaded
    EXPECT_THAT(game.unseenFlaws(), testing::IsEmpty());
  }

  static Ref<PetData> pet(int id) { return player().getPetByID(id); }
  static Ref<ItemData> item(int type, int id, int qty = 1) {
    return make<ItemData>(ItemBook::lookup(id, type), qty);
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
