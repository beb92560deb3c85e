#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Shows the guild options that the player's rank allows.
class GuildOptionsWindow : public BasicWindow {
 public:
  GuildOptionsWindow();
};
