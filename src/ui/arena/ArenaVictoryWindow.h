#pragma once

#include "ui/game/GameSprite.h"

class ArenaVictoryData;

// Shows the player's new points, rank and next reward after an arena victory.
class ArenaVictoryWindow : public GameSprite {
 public:
  explicit ArenaVictoryWindow(const ArenaVictoryData& victory);

 private:
  // Returns the number of seconds until all values have started to change.
  double showStanding(const ArenaVictoryData& victory);
};
