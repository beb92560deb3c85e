#pragma once

#include "ui/game/GameMovieClip.h"

// Sparkles over a button every two seconds, until the button leaves its container. Once it was
// hidden when the next sparkle was due, it has to be added anew.
class ButtonSparkle : public GameMovieClip {
 public:
  explicit ButtonSparkle(DisplayObject* button);

  const DisplayObject* button() const { return button_.get(); }

 private:
  void rest();

  Weak<DisplayObject> button_;
};

namespace Util {

// One at the most, on top of the button's container.
void addButtonSparkleTo(DisplayObject* button, double scaleX = 1, double scaleY = 1);
void removeButtonSparkleFrom(DisplayObject* button);

}  // namespace Util
