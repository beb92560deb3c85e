#pragma once

#include "ui/basicwindow/BasicWindow.h"

// What a member can do about the guild, as far as their rank allows.
class GuildOptionsWindow : public BasicWindow {
 public:
  GuildOptionsWindow();
};
