#pragma once

#include "ui/game/GameSprite.h"

// A window whose artwork draws all of it, for what does not fit BasicWindow's frame. It stands in
// the middle of the shaded screen, and goes by its closeBtn or the back key.
class DrawnWindow : public GameSprite {
 protected:
  explicit DrawnWindow(std::string_view symbol, const Backdrop& shade = {});

  virtual void close() { remove(); }
};
