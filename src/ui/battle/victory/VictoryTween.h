#pragma once

#include "ui/game/GameSprite.h"

// The banner of a victory, with the stars and the points that were won. Animated, it raises
// `complete` when the stars begin to come.
class VictoryTween : public GameSprite {
 public:
  VictoryTween(int points, int stars, bool hasStars = true, bool animated = true);

 private:
  void showStars(int stars);
};
