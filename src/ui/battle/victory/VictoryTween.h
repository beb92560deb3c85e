#pragma once

#include "ui/game/GameSprite.h"

struct VictoryBanner {
  int points = 0;  // points won in an event, or 0
  int stars = 0;
  bool hasStars = true;  // whether the battle awards stars
  bool animated = true;
};

// A banner that announces a victory and shows the stars and points won. If it is animated,
// dispatches `complete` when the stars start to appear.
class VictoryTween : public GameSprite {
 public:
  explicit VictoryTween(const VictoryBanner& banner);

 private:
  void slideIn(const VictoryBanner& banner);
  void showStars(int stars);
};
