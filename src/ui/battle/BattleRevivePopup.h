#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Offers to bring the fallen team back for a price. It can only be answered: it raises `select` or
// CANCEL, and closes.
class BattleRevivePopup : public BasicWindow {
 public:
  static constexpr Name CANCEL{"cancel"};

  BattleRevivePopup();

  bool doBack() override { return true; }
};
