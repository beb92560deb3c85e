#pragma once

#include "ui/basicwindow/DrawnWindow.h"

// Shows the staff warnings about the game data and the server.
class ServerWarningsWindow : public DrawnWindow {
 public:
  ServerWarningsWindow();
};
