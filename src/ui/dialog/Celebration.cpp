#include "ui/dialog/Celebration.h"

#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"

Celebration::Celebration(std::string_view symbol) {
  Art::fill(*this, symbol);
  standAtCenter();
  addBG({.alpha = 0.6});
  on(event::click, this, [this] { remove(); });
}

void Celebration::fadeIn(bool autoClose) {
  setAlpha(0);
  animate(this, 0.5, {.alpha = 1}, {.delay = 0.5});
  if (autoClose) animate(this, 0.7, {.alpha = 0}, {.delay = 2, .done = [this] { remove(); }});
}
