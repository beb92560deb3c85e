#pragma once

#include "ui/game/GameMovieClip.h"

// Plays a sparkle over a button every two seconds until the button leaves its container. It stops
// for good if the button is hidden when the next sparkle is due.
class ButtonSparkle : public GameMovieClip {
 public:
  explicit ButtonSparkle(DisplayObject* button);

  const DisplayObject* button() const { return button_.get(); }

 private:
  void rest();

  Weak<DisplayObject> button_;
};

namespace Util {

// Adds a sparkle above the button, in the same container. Replaces any earlier one.
void addButtonSparkleTo(DisplayObject* button, double scaleX = 1, double scaleY = 1);
void removeButtonSparkleFrom(DisplayObject* button);

}  // namespace Util
