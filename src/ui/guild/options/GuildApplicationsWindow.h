#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Lists the players who have applied to the guild, and lets a member accept or decline them.
class GuildApplicationsWindow : public BasicWindow {
 public:
  GuildApplicationsWindow();
};
