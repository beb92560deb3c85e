#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Shows the requirements and the benefits of one VIP level at a time, starting with the player's
// next level.
class RevampedVIPWindow : public BasicWindow {
 public:
  RevampedVIPWindow();
};
