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
  stretch(width / std::fabs(scaleX()), height() / std::fabs(scaleY()));
}

void StateButton::setHeight(double height) {
  if (!stretch) return Sprite::setHeight(height);
  stretch(width() / std::fabs(scaleX()), height / std::fabs(scaleY()));
}

void StateButton::show(State state) {
  shown_ = state;
  const bool missing = !looks_[state];
  const Sprite* look = missing ? looks_[up] : looks_[state];
  for (Sprite* each : states()) each->setVisible(each == look);
  if (!looks_[up]) return;

  // Change the look of `up` to show a missing state.
  double brightness = 0, y = 0;
  if (missing && state == over) brightness = 20;
  if (missing && state == down) {
    brightness = -20;
    y = 1.5;
  }
  looks_[up]->setColor({1, 1, 1, brightness, brightness, brightness});
  looks_[up]->setY(y);
}

Rect StateButton::contentBounds() const {
  return looks_[up] ? looks_[up]->bounds() : Sprite::contentBounds();
}

bool StateButton::covers(Point local) const {
  return looks_[hitArea] ? looks_[hitArea]->bounds().contains(local) : Sprite::covers(local);
}

DisplayObject* StateButton::pointerTarget(Point local) {
  return mouseEnabled && covers(local) ? this : nullptr;
}
