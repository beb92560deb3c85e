#pragma once

#include <functional>

#include "runtime/display/Stage.h"

// The splash picture in the middle of the screen while the game is being loaded. It stays when that
// fails.
class Preloader : public Sprite {
 public:
  // `load` runs once the splash can be seen, and puts the game on the stage.
  static void show(Stage& stage, std::function<void()> load);

 private:
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);
  Preloader(const Stage& stage);
};
