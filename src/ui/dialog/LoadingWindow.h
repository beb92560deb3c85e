#pragma once

#include "runtime/core/Loop.h"
#include "ui/game/GameSprite.h"

// Blocks input while waiting for the server, and shades the screen after a moment. Disconnects if
// the server doesn't answer in time.
class LoadingWindow : public GameSprite {
 public:
  explicit LoadingWindow(bool armTimeout = true);

  // Starts or restarts the time limit for the server's answer.
  void setTimeout();
  // The window shown by DialogManager, or null once it has been hidden.
  static Ref<LoadingWindow>& shared();

 private:
  Ref<Timer> timeout_;
};
