#pragma once

#include "ui/basicwindow/DrawnWindow.h"

// What staff players should know of the static data and of the server.
class ServerWarningsWindow : public DrawnWindow {
 public:
  ServerWarningsWindow();
};
