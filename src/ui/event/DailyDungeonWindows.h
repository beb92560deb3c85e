#pragma once

#include "ui/basicwindow/BasicWindow.h"

class DailyDungeonEventRef;

// Chooses the level on which a dungeon is entered from now on, among those that the stars open.
class DailyDungeonChallengesWindow : public BasicWindow {
 public:
  explicit DailyDungeonChallengesWindow(const DailyDungeonEventRef& dungeon);
};

// What each level can give.
class DailyDungeonRewardsWindow : public BasicWindow {
 public:
  explicit DailyDungeonRewardsWindow(const DailyDungeonEventRef& dungeon);
};
