#pragma once

#include "model/item/ItemData.h"
#include "ui/battle/ResultWindow.h"

class VictoryPetsTile;
struct VictoryBanner;

struct BattleRewards {
  ItemList items = {};
  int gold = 0, exp = 0, points = 0;
};

// The window shown after a victory, with the stars, the team's experience and the loot. Dispatches
// `clear` when it starts to close.
class RevampedVictoryWindow : public ResultWindow {
 public:
  // `stars` is the number of stars won, or -1 if the battle awards none.
  RevampedVictoryWindow(const BattleRewards& rewards, int battleType, int stars = -1);

 private:
  void onClosing() override { dispatch(event::clear); }
  VictoryPetsTile& showPets(int exp, int battleType);
  void showBanner(const VictoryBanner& banner, VictoryPetsTile& pets);
  void showLoot(const ItemList& items);
  void blockButtonsFor(double seconds);
  void unblockButtons();
};
