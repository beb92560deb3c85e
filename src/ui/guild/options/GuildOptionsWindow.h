#pragma once

#include "ui/basicwindow/BasicWindow.h"

// What a member can do about the guild, as far as their rank allows.
class GuildOptionsWindow : public BasicWindow {
 public:
  GuildOptionsWindow();

  // After a change of the guild any window may offer what the player's rank has just lost. All of
  // them close, and options that were open come back as they are now.
  static void renewWindows();
};
