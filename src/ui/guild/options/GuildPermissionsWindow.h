#pragma once

#include "ui/basicwindow/BasicWindow.h"

// What each of the three lower ranks may do.
class GuildPermissionsWindow : public BasicWindow {
 public:
  GuildPermissionsWindow();
};
