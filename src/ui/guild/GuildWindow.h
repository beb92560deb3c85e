#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Takes the window away when the player is in no guild any more.
void endWithGuild(GameSprite& window);

// The content of a window that only makes sense in a guild. It takes its window away when the
// player is in none any more.
class GuildWindow : public GameSprite {
 protected:
  explicit GuildWindow(const char* symbol);

  BasicWindow& window() { return *getParentClass<BasicWindow>(); }
  // The guild or the player's rank in it has changed.
  virtual void onGuildChange() {}
};
