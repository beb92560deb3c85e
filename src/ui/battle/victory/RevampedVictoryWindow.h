#pragma once

#include "model/item/ItemData.h"
#include "ui/battle/ResultWindow.h"

struct BattleRewards {
  ItemList items = {};
  int gold = 0, exp = 0, points = 0;
};

// Celebrates a victory: the stars, the team with its share of the experience, and the loot. It
// raises `clear` as it begins to close.
class RevampedVictoryWindow : public ResultWindow {
 public:
  // Without stars (-1) the places for them stay empty.
  RevampedVictoryWindow(const BattleRewards& rewards, int battleType, int stars = -1);

 private:
  void onClosing() override { dispatch(event::clear); }
  void showLoot(const ItemList& items);
};
