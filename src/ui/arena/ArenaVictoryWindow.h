#pragma once

#include "ui/game/GameSprite.h"

class ArenaVictoryData;
struct EventRewardRef;

// Shows the player's new points, rank and next reward after an arena victory.
class ArenaVictoryWindow : public GameSprite {
 public:
  explicit ArenaVictoryWindow(const ArenaVictoryData& victory);

 private:
  double animateStanding(const ArenaVictoryData& victory);
  void showProgress(const ArenaVictoryData& victory, const EventRewardRef& nextReward,
                    double delay);
  void showRank(const ArenaVictoryData& victory);
};
