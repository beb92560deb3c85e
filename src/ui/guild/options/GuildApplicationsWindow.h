#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Those who want to join, to be accepted or declined.
class GuildApplicationsWindow : public BasicWindow {
 public:
  GuildApplicationsWindow();
};
