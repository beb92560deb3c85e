#pragma once

#include "ui/basicwindow/Buttons.h"

class DALCEvent;
class MenuScreen;

// The main screen's way to the daily tasks: how many are done, and how long until new ones come. It
// is there from the second zone on, and raises `change` each second.
class HomePageTaskBar : public ClickableGameSprite {
 public:
  static constexpr int NUM_DAILYS = 7, COMPLETE_ALL_ID = 1000;

  explicit HomePageTaskBar(MenuScreen& menu);
  static HomePageTaskBar* current();  // none while nobody plays

  // Whether a task can be claimed.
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
