#pragma once

#include "ui/basicwindow/BasicWindow.h"

// The player's equipment and training materials. It follows the player's record.
class CharacterInventoryWindow : public GameSprite {
 public:
  enum Filter { FILTER_ALL, FILTER_MATERIAL, FILTER_EQUIPMENT };

  CharacterInventoryWindow();
};

class RevampedCharacterInventoryWindow : public BasicWindow {
 public:
  RevampedCharacterInventoryWindow();
};
