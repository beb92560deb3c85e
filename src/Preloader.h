#pragma once

#include <functional>

#include "runtime/display/Stage.h"

// The splash screen. It is shown below the game until the title screen covers it.
class Preloader : public Sprite {
 public:
  explicit Preloader(Stage& stage);
  // Shows the splash, and calls `load` once it is visible.
  static void show(Stage& stage, std::function<void()> load);

 private:
  // Scales the splash down if the window is small.
  void centerOn(const Stage& stage);
};
