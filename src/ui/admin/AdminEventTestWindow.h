#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Asks the server what an event pays at a rank and a number of points.
class AdminEventTestWindow : public BasicWindow {
 public:
  AdminEventTestWindow();
};
