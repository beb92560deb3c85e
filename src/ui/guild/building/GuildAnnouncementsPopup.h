#pragma once

#include "ui/basicwindow/BasicWindow.h"

// The guild's notice board. Who has the permission can write on it.
class GuildAnnouncementsPopup : public BasicWindow {
 public:
  GuildAnnouncementsPopup();
};
