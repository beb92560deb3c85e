/*
 * Lays a looping sparkle clip over a button, as a sibling in the button's parent. Adding one first
 * removes the button's earlier sparkle, and the clip removes itself when the button is removed.
 */
#include "ui/utility/ButtonSparkle.h"

#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Events.h"

ButtonSparkle::ButtonSparkle(DisplayObject* button) : button_(button) {
  Art::fill(*this, "ButtonSparkle");
  mouseEnabled = mouseChildren = false;
  button->on(event::removed, this, [this] { remove(); });
  onFrame(frames() - 1, this, [this] { rest(); });
}

// Called at the end of the sparkle, which starts again after two seconds.
void ButtonSparkle::rest() {
  goStop(1);
  Loop::later(2, this, [this] {
    // The button may have been destroyed or hidden during the two seconds. The clip then stays
    // stopped on frame 1.
    if (button_ && button_->visible()) play();
  });
}

void Util::addButtonSparkleTo(DisplayObject* button, double scaleX, double scaleY) {
  removeButtonSparkleFrom(button);
  if (!button->parent()) return;

  const auto sparkle = make<ButtonSparkle>(button);
  sparkle->setPosition(button->position());
  sparkle->setScaleX(scaleX);
  sparkle->setScaleY(scaleY);
  button->parent()->add(sparkle);
}

void Util::removeButtonSparkleFrom(DisplayObject* button) {
  const Sprite* container = button->parent();
  if (!container) return;
  for (int i = 0; i < container->count(); ++i) {
    auto* sparkle = dynamic_cast<ButtonSparkle*>(container->at(i));
    if (!sparkle || sparkle->button() != button) continue;
    sparkle->remove();
    return;
  }
}
