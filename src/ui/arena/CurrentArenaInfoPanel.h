#pragma once

#include "ui/game/GameSprite.h"

// How the player stands in an arena: streak, multiplier, points and the next goal.
class CurrentArenaInfoPanel : public GameSprite {
 public:
  CurrentArenaInfoPanel(int streak, double multiplier, int points, int nextGoal);

  void populateWithData(int streak, double multiplier, int points, int nextGoal);
  // Each lets one value give way to a new one, after so many seconds.
  void setNewWinStreak(int streak, double delay = 0);
  void setNewMultiplier(double multiplier, double delay = 0);
  void setNewCurrent(int points, double delay = 0);
  void setNewNext(int nextGoal, double delay = 0);

 private:
  void turnTo(const char* name, const std::string& text, double delay);
};
