#pragma once

#include "ui/basicwindow/Buttons.h"

// A tile that takes the pointer as a whole.
class MenuTile : public ClickableGameSprite {
 public:
  explicit MenuTile(bool clickable = true);

  // Plays the click sound; tiles add what they do.
  virtual void onClick();
};
