#pragma once

#include "ui/game/GameSprite.h"

// An announcement of good news in the middle of the shaded screen. A click anywhere or the back key
// closes it.
class Celebration : public GameSprite {
 protected:
  explicit Celebration(std::string_view symbol);

  // Fades in after a short delay. If `autoClose` is true, also closes by itself.
  void fadeIn(bool autoClose);
};
