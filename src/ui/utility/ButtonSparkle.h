#pragma once

#include "ui/game/GameMovieClip.h"

// Sparkles over a button, every two seconds while the button can be seen, until it leaves its
// container.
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
