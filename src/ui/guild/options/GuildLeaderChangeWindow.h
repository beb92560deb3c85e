#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Makes another member the leader of the guild.
class GuildLeaderChangeWindow : public BasicWindow {
 public:
  GuildLeaderChangeWindow();
};
