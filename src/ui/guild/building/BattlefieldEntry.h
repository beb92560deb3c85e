#pragma once

#include "model/event/EventInfoBook.h"
#include "ui/basicwindow/BasicWindow.h"

// Opens the current battlefield, or a window that counts down to the next one.
void openBattlefield();

class BattlefieldNoCurrentWindow : public BasicWindow {
 public:
  // `next` is null if no battlefield is scheduled.
  explicit BattlefieldNoCurrentWindow(const Record<EventInfoRef>& next);

 private:
  void countDownTo(double date);
  void onClick();
};
