#pragma once

#include "ui/basicwindow/Buttons.h"

class DALCEvent;
class MenuScreen;

// The button on the main screen that opens the daily tasks. Shows how many of them are completed
// and the time until new ones arrive. It is hidden until the second zone is unlocked. Dispatches
// `event::change` every second.
class HomePageTaskBar : public ClickableGameSprite {
 public:
  static constexpr int NUM_DAILYS = 7, COMPLETE_ALL_ID = 1000;

  explicit HomePageTaskBar(MenuScreen& menu);
  static HomePageTaskBar* current();  // null if nobody is logged in

  // True if a task can be claimed.
  static bool checkJobStatus();
  bool enabled() const { return enabled_; }
  void setVisible(bool visible) override { ClickableGameSprite::setVisible(visible && enabled_); }

 private:
  void completeSetUp();
  void updateJobProgress();
  void showTimeLeft();
  void onDailyReset(DALCEvent& message);

  bool enabled_ = false;
};
