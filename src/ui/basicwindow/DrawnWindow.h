#pragma once

#include "ui/game/GameSprite.h"

// A window with a design of its own instead of BasicWindow's frame. The close button and the back
// key close it.
class DrawnWindow : public GameSprite {
 protected:
  explicit DrawnWindow(std::string_view symbol, const Backdrop& shade = {});

  virtual void close() { remove(); }
};
