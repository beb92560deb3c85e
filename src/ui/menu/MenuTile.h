#pragma once

#include "ui/basicwindow/Buttons.h"

// A tile that handles the clicks on all its parts.
class MenuTile : public ClickableGameSprite {
 public:
  explicit MenuTile(bool clickable = true);

  // Plays the click sound. Subclasses add their own action.
  virtual void onClick();
};
