#pragma once

#include "ui/basicwindow/DrawnWindow.h"

// Shows admins the warnings about the game data and the server.
class ServerWarningsWindow : public DrawnWindow {
 public:
  ServerWarningsWindow();
};
