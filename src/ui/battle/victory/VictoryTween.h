#pragma once

#include "ui/game/Visitor.h"

// The banner of a victory, with the stars and the points that were won. Animated, it raises
// `complete` when the stars begin to come.
class VictoryTween : public GameSprite, public KeepsRoom {
 public:
  VictoryTween(int points, int stars, bool hasStars = true, bool animated = true);
  Rect keptRoom() const override;  // of the stars

 private:
  void showStars(int stars);
};
