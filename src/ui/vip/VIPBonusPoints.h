#pragma once

#include "ui/game/GameSprite.h"

// Shows how many VIP points a purchase is worth.
class VIPBonusPoints : public GameSprite {
 public:
  VIPBonusPoints();
  void setBonus(int points);
};
