#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Invites a player by their public id.
class GuildSendInviteWindow : public BasicWindow {
 public:
  GuildSendInviteWindow();
};
