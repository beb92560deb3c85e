#pragma once

#include "runtime/display/StateButton.h"
#include "ui/basicwindow/DrawnWindow.h"

// A chart that shows which elements are strong against which.
class PetModifiersWindow : public DrawnWindow {
 public:
  PetModifiersWindow();
};

// A button that opens PetModifiersWindow. Artwork can contain it as a symbol of the same name.
class ButtonBattleElements : public StateButton {
 public:
  explicit ButtonBattleElements(bool openOnClick = true);
  void onClick();
};
