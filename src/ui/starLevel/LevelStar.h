#pragma once

#include "ui/menu/MenuTile.h"

// The badge of the star levels, 56 x 56 around its origin. A click opens their window; `change`
// tells that this has closed again.
class LevelStar : public MenuTile {
 public:
  explicit LevelStar(bool clickable = true);

  void onClick() override;
  void doClick();
};
