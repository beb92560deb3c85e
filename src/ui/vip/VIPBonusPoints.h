#pragma once

#include "ui/game/GameSprite.h"

// Tells how many VIP points a purchase brings.
class VIPBonusPoints : public GameSprite {
 public:
  VIPBonusPoints();
  void setBonus(int points);
};
