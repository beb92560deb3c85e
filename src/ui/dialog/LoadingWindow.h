#pragma once

#include "runtime/core/Loop.h"
#include "ui/game/GameSprite.h"

// Blocks input while the server is working, and shades the screen if that takes longer than a
// moment. If the server doesn't answer in time, the connection is closed.
class LoadingWindow : public GameSprite {
 public:
  explicit LoadingWindow(bool armTimeout = true);

  // Starts or restarts the server's time limit.
  void setTimeout();
  // The window shown by DialogManager, or null once it has been hidden.
  static Ref<LoadingWindow>& shared();

 private:
  Ref<Timer> timeout_;
};
