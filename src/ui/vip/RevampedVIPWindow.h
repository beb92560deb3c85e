#pragma once

#include "ui/basicwindow/BasicWindow.h"

// What each VIP level takes and brings, a level at a time. It opens on the next one to reach.
class RevampedVIPWindow : public BasicWindow {
 public:
  RevampedVIPWindow();
};
