#pragma once

#include "ui/game/GameSprite.h"

// A window drawn entirely by its artwork, for designs that don't fit into BasicWindow's frame. It
// is centred on the shaded screen, and closes with its closeBtn or the back key.
class DrawnWindow : public GameSprite {
 protected:
  explicit DrawnWindow(std::string_view symbol, const Backdrop& shade = {});

  virtual void close() { remove(); }
};
