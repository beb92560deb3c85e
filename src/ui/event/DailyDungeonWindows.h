#pragma once

#include "ui/basicwindow/BasicWindow.h"

class DailyDungeonEventRef;

// Lets the player choose the difficulty of a daily dungeon. Higher difficulties require more stars.
class DailyDungeonChallengesWindow : public BasicWindow {
 public:
  explicit DailyDungeonChallengesWindow(const DailyDungeonEventRef& dungeon);

 private:
  void choose(int challengeID);

  const int dungeonID_;
};

// Shows the possible rewards for each difficulty of a daily dungeon.
class DailyDungeonRewardsWindow : public BasicWindow {
 public:
  explicit DailyDungeonRewardsWindow(const DailyDungeonEventRef& dungeon);
};
