#pragma once

#include "runtime/display/StateButton.h"
#include "ui/basicwindow/DrawnWindow.h"

// The chart of which element is strong against which.
class PetModifiersWindow : public DrawnWindow {
 public:
  PetModifiersWindow();
};

// The button that opens it, 40 x 40 around its origin. Artwork that shows the symbol of this name
// gets one.
class ButtonBattleElements : public StateButton {
 public:
  explicit ButtonBattleElements(bool openOnClick = true);
  void onClick();
};
