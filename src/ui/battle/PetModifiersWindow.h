#pragma once

#include "runtime/display/StateButton.h"
#include "ui/basicwindow/DrawnWindow.h"

// A chart that shows which elements are strong against which.
class PetModifiersWindow : public DrawnWindow {
 public:
  PetModifiersWindow();
};

// Opens PetModifiersWindow. The button is 40 x 40 units, centred on its origin, and replaces the
// symbol of the same name in artwork.
class ButtonBattleElements : public StateButton {
 public:
  explicit ButtonBattleElements(bool openOnClick = true);
  void onClick();
};
