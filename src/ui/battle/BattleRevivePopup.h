#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Offers to revive the fainted team for a price. Dispatches `select` if the player accepts the
// offer, or CANCEL if the player declines.
class BattleRevivePopup : public BasicWindow {
 public:
  static constexpr Name CANCEL{"cancel"};

  BattleRevivePopup();

  // Ignores the back key, because the player has to choose.
  bool doBack() override { return true; }

 private:
  void answer(Name type);
};
