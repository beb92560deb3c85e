#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Hands the guild over to another member.
class GuildLeaderChangeWindow : public BasicWindow {
 public:
  GuildLeaderChangeWindow();
};
