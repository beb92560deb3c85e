#pragma once

#include "ui/game/GameMovieClip.h"

// Plays a sparkle over a button every two seconds until the button is removed or hidden.
class ButtonSparkle : public GameMovieClip {
 public:
  explicit ButtonSparkle(DisplayObject* button);

  const DisplayObject* button() const { return button_.get(); }

 private:
  void rest();

  Weak<DisplayObject> button_;
};

namespace Util {

// Adds a sparkle over the button. If the button already has a sparkle, replaces it.
void addButtonSparkleTo(DisplayObject* button, double scaleX = 1, double scaleY = 1);
void removeButtonSparkleFrom(DisplayObject* button);

}  // namespace Util
