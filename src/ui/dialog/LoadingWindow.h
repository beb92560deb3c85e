#pragma once

#include "runtime/core/Loop.h"
#include "ui/game/GameSprite.h"

// Keeps the player's hands off the screen while the server is at work, and shades it when that
// takes longer than a moment. A server that stays silent for too long ends the connection.
class LoadingWindow : public GameSprite {
 public:
  explicit LoadingWindow(bool armTimeout = true);

  // Grants the server its full time anew.
  void setTimeout();
  // The one that DialogManager shows; none from the moment it is hidden.
  static Ref<LoadingWindow>& shared();

 private:
  Ref<Timer> timeout_;
};
