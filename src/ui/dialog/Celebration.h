#pragma once

#include "ui/game/GameSprite.h"

// Good news in the middle of the shaded screen. A click anywhere takes it away, and so does
// the back key.
class Celebration : public GameSprite {
 protected:
  explicit Celebration(std::string_view symbol);

  // After a moment. With `autoClose` it goes again by itself.
  void fadeIn(bool autoClose);
};
