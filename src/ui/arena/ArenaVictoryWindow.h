#pragma once

#include "ui/game/GameSprite.h"

class ArenaVictoryData;

// Follows the loot of a victory in an arena: how the standing has moved, and what comes next.
class ArenaVictoryWindow : public GameSprite {
 public:
  explicit ArenaVictoryWindow(const ArenaVictoryData& victory);

 private:
  // Gives the seconds after which all changes have begun.
  double showStanding(const ArenaVictoryData& victory);
};
