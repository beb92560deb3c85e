#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Edits the permissions of the three ranks below the leader.
class GuildPermissionsWindow : public BasicWindow {
 public:
  GuildPermissionsWindow();
};
