#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Offers to revive the fainted team for a price. The player can only close it by answering, which
// dispatches `select` or CANCEL.
class BattleRevivePopup : public BasicWindow {
 public:
  static constexpr Name CANCEL{"cancel"};

  BattleRevivePopup();

  bool doBack() override { return true; }
};
