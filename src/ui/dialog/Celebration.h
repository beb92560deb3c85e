#pragma once

#include "ui/game/GameSprite.h"

// A full-screen announcement of good news. A click anywhere or the back key closes it.
class Celebration : public GameSprite {
 protected:
  explicit Celebration(std::string_view symbol);

  // Fades in after a short delay. If `autoClose` is true, also closes automatically.
  void fadeIn(bool autoClose);
};
