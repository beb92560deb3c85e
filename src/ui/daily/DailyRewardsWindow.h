#pragma once

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"

// Shows the rewards for signing in: seven days in the player's first week, and a monthly calendar
// after that. Today's reward has already been credited when the window opens.
class DailyRewardsWindow : public BasicWindow {
 public:
  explicit DailyRewardsWindow(bool isForToday, ItemList rewardItems = {});

 private:
  void showWeek(int day, bool isForToday);
  void showMonth(int day, bool isForToday);
  void askForNext();
  void showRewards();

  const ItemList rewardItems_;
};
