#pragma once

#include "ui/game/GameSprite.h"

// The banner of a victory, with the stars and points won. If animated, it dispatches `complete`
// when the stars start to appear.
class VictoryTween : public GameSprite {
 public:
  VictoryTween(int points, int stars, bool hasStars = true, bool animated = true);

 private:
  void showStars(int stars);
};
