#pragma once

#include "ui/game/GameSprite.h"

// A banner that announces a victory and shows the stars and points won. If `animated` is true,
// dispatches `complete` when the stars start to appear.
class VictoryTween : public GameSprite {
 public:
  VictoryTween(int points, int stars, bool hasStars = true, bool animated = true);

 private:
  void showStars(int stars);
};
