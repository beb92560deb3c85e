#pragma once

#include "runtime/core/Loop.h"
#include "ui/game/GameSprite.h"

// Blocks input while waiting for the server, and shades the screen after a moment.
class LoadingWindow : public GameSprite {
 public:
  LoadingWindow();

  // Starts or restarts the time limit for the server's answer. Disconnects when it is over.
  void setTimeout();
  // The window shown by DialogManager, or null once it has been hidden.
  static Ref<LoadingWindow>& shared();

 private:
  Ref<Timer> timeout_;
};
