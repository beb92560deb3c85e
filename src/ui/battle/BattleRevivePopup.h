#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Offers to revive the fainted team for a price. Dispatches `select` if the player accepts, and
// CANCEL if not.
class BattleRevivePopup : public BasicWindow {
 public:
  static constexpr Name CANCEL{"cancel"};

  BattleRevivePopup();

  bool doBack() override { return true; }
};
