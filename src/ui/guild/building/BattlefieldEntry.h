#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Leads to the battlefield that is on, or tells when the next one begins.
void approachBattlefield();

class BattlefieldNoCurrentWindow : public BasicWindow {
 public:
  explicit BattlefieldNoCurrentWindow(double milliseconds, bool hasNext = true);

 private:
  void onClick();
};
