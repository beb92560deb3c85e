#pragma once

#include "runtime/display/StateButton.h"
#include "ui/basicwindow/DrawnWindow.h"

// A chart that shows which elements are strong against which.
class PetModifiersWindow : public DrawnWindow {
 public:
  PetModifiersWindow();
};

// A button of 40 x 40 units, centred on its origin, that opens PetModifiersWindow. Artwork that
// contains a symbol of this name gets this button.
class ButtonBattleElements : public StateButton {
 public:
  explicit ButtonBattleElements(bool openOnClick = true);
  void onClick();
};
