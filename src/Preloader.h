#pragma once

#include <functional>

#include "runtime/display/Stage.h"

// The splash picture in the middle of the screen, below the game, until the title covers it. It
// stays when that never comes.
class Preloader : public Sprite {
 public:
  explicit Preloader(Stage& stage);
  // `load` runs once the splash can be seen, and puts the game on the stage.
  static void show(Stage& stage, std::function<void()> load);
};
