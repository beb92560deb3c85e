#pragma once

#include "ui/game/GameSprite.h"

// Shows the player's win streak, multiplier, points and next goal in an arena.
class CurrentArenaInfoPanel : public GameSprite {
 public:
  CurrentArenaInfoPanel(int streak, double multiplier, int points, int nextGoal);

  void populateWithData(int streak, double multiplier, int points, int nextGoal);
  // The following functions animate the change of a value, starting after `delay` seconds.
  void setNewWinStreak(int streak, double delay = 0);
  void setNewMultiplier(double multiplier, double delay = 0);
  void setNewCurrent(int points, double delay = 0);
  void setNewNext(int nextGoal, double delay = 0);

 private:
  void turnTo(const char* name, const std::string& text, double delay);
};
