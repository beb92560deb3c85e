#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Closes the window when the player is no longer in a guild.
void closeWithoutGuild(GameSprite& window);

// Base class for the content of windows that are only for guild members. Closes the window when the
// player is no longer in a guild.
class GuildWindow : public GameSprite {
 protected:
  explicit GuildWindow(const char* symbol);

  BasicWindow& window() { return *getParentClass<BasicWindow>(); }
  // Called when the guild's data or the player's rank changes.
  virtual void onGuildChange() {}
};
