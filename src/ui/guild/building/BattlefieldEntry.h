#pragma once

#include "model/event/EventInfoBook.h"
#include "ui/basicwindow/BasicWindow.h"

// Leads to the battlefield that is on, or tells when the next one begins.
void approachBattlefield();

class BattlefieldNoCurrentWindow : public BasicWindow {
 public:
  explicit BattlefieldNoCurrentWindow(const Record<EventInfoRef>& next);  // may be none

 private:
  void onClick();
};
