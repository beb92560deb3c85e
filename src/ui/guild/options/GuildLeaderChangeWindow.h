/*
 * Lets the player hand the guild's leadership to another member.
 */
#pragma once

#include "ui/basicwindow/BasicWindow.h"

class GuildLeaderChangeWindow : public BasicWindow {
 public:
  GuildLeaderChangeWindow();
};
