#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Shows the player's equipment and training materials, and updates when they change.
class CharacterInventoryWindow : public GameSprite {
 public:
  enum Filter { FILTER_ALL, FILTER_MATERIAL, FILTER_EQUIPMENT };

  CharacterInventoryWindow();
};

class RevampedCharacterInventoryWindow : public BasicWindow {
 public:
  RevampedCharacterInventoryWindow();
};
