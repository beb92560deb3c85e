/*
 * Swaps the looks of a button as the pointer moves over it, presses and releases. The handlers set
 * up in the constructor pass a state to show(), which makes one look visible and, if that state
 * has none, alters the `up` look instead. The `hitArea` look isn't added as a child and only
 * supplies the bounds that covers() tests.
 */
#include "runtime/display/StateButton.h"

#include <cmath>

StateButton::StateButton() {
  handCursor = true;
  on(event::over, this, [this] { show(over); });
  on(event::out, this, [this] { show(up); });
  on(event::press, this, [this] { show(down); });
  on(event::release, this, [this] { show(over); });
}

void StateButton::setState(State state, const Ref<Sprite>& look) {
  if (looks_[state]) looks_[state]->detach();
  looks_[state] = look;
  if (look && state != hitArea) add(look);
  // Applies the current state again, since a look may be replaced while the button is pressed.
  show(shown_);
}

Sprite* StateButton::state(State state) const { return looks_[state]; }

std::vector<Sprite*> StateButton::states() const {
  std::vector<Sprite*> found;
  for (State state : {up, down, over}) {
    if (looks_[state]) found.push_back(looks_[state]);
  }
  return found;
}

void StateButton::setWidth(double width) {
  if (!stretch) return Sprite::setWidth(width);
  // Converts to unscaled units: at a scaleX of -2, a width of 200 becomes 100.
  stretch(width / std::fabs(scaleX()), height() / std::fabs(scaleY()));
}

void StateButton::setHeight(double height) {
  if (!stretch) return Sprite::setHeight(height);
  stretch(width() / std::fabs(scaleX()), height / std::fabs(scaleY()));
}

// Colours and moves a look so that it shows this state.
static void adapt(Sprite& look, StateButton::State state) {
  double brightness = 0, y = 0;
  if (state == StateButton::over) brightness = 20;
  if (state == StateButton::down) {
    brightness = -20;
    y = 1.5;
  }
  // Both values are absolute, so repeated calls don't add up, but the look loses any y of its own.
  look.setColor({1, 1, 1, brightness, brightness, brightness});
  look.setY(y);
}

void StateButton::show(State state) {
  shown_ = state;
  Sprite* const ownLook = looks_[state];
  Sprite* const normalLook = looks_[up];

  // A state without a look of its own changes the normal one.
  const Sprite* const shownLook = ownLook ? ownLook : normalLook;
  // With neither an own nor an `up` look, shownLook is null and every look is hidden.
  for (Sprite* look : states()) look->setVisible(look == shownLook);

  if (!normalLook) return;
  if (ownLook)
    adapt(*normalLook, up);  // undoes earlier changes
  else
    adapt(*normalLook, state);
}

Rect StateButton::contentBounds() const {
  return looks_[up] ? looks_[up]->bounds() : Sprite::contentBounds();
}

bool StateButton::covers(Point local) const {
  return looks_[hitArea] ? looks_[hitArea]->bounds().contains(local) : Sprite::covers(local);
}

DisplayObject* StateButton::pointerTarget(Point local) {
  // Returns the button itself, not a child inside a look.
  return mouseEnabled && covers(local) ? this : nullptr;
}
