#pragma once

#include <functional>

#include "runtime/display/Sprite.h"

// A button with different looks for its states. Only `up` is required. If `over` is missing, `up`
// becomes brighter. If `down` is missing, `up` becomes darker and moves down slightly.
class StateButton : public Sprite {
 public:
  enum State { up, down, over, hitArea };

  StateButton();

  void setState(State state, const Ref<Sprite>& look);
  Sprite* state(State state) const;
  // Returns the existing states, except for hitArea.
  std::vector<Sprite*> states() const;

  // Resizes the button without distorting its captions. If this function is empty, the button is
  // scaled instead.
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
