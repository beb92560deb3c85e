#pragma once

#include "ui/game/GameSprite.h"

// Celebrates a new VIP level, in the middle of the screen, until a click anywhere.
class VIPIncreasePopup : public GameSprite {
 public:
  explicit VIPIncreasePopup(int level, bool autoClose = true);
};
