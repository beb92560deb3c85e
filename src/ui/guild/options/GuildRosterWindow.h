#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Promotes, demotes and kicks the other members.
class GuildRosterWindow : public BasicWindow {
 public:
  GuildRosterWindow();
};
