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
  Sprite* look = looks_[state] ? looks_[state] : looks_[up];
  for (Sprite* each : states()) each->setVisible(each == look);
  if (!looks_[up]) return;
  // Derive missing states from `up`.
  const double brighter = looks_[state] ? 0 : state == over ? 20 : -20;
  looks_[up]->setColor({1, 1, 1, brighter, brighter, brighter});
  looks_[up]->setY(!looks_[state] && state == down ? 1.5 : 0);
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
