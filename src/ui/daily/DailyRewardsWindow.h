#pragma once

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"

// The rewards for signing in: a track in the player's first week, later the month's calendar. What
// it shows for today has been credited already.
class DailyRewardsWindow : public BasicWindow {
 public:
  explicit DailyRewardsWindow(bool isForToday, ItemList rewardItems = {});

 private:
  void showWeek(int day, bool isForToday);
  void showMonth(int day, bool isForToday);
  void askForNext();
  void claim();

  const ItemList rewardItems_;
};
