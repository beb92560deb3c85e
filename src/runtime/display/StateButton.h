#pragma once

#include <functional>

#include "runtime/display/Sprite.h"

// A button that looks different while the pointer is over it or presses it. Only the state "up" is
// needed: without pictures for "over" and "down" that one is brightened or darkened and sinks a
// little.
class StateButton : public Sprite {
 public:
  enum State { up, down, over, hitArea };

  StateButton();

  void setState(State state, const Ref<Sprite>& look);
  Sprite* state(State state) const;
  // The states that are there and can be seen: up, down, over.
  std::vector<Sprite*> states() const;

  // Gives the looks another size without distorting the captions. A button without it is scaled.
  std::function<void(double width, double height)> stretch;
  void setWidth(double width) override;
  void setHeight(double height) override;

 protected:
  Rect contentBounds() const override;
  bool covers(Point local) const override;
  DisplayObject* pointerTarget(Point local) override;

 private:
  void show(State state);

  Ref<Sprite> looks_[4];
  State shown_ = up;
};
