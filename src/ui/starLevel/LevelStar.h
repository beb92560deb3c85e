#pragma once

#include "ui/menu/MenuTile.h"

// The star icon that opens the star level window. Dispatches `change` when the window closes. It
// measures 56 x 56 and is centred on its origin.
class LevelStar : public MenuTile {
 public:
  explicit LevelStar(bool clickable = true);

  void onClick() override;
  void doClick();  // opens the window without a click sound
};
