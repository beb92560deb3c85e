#pragma once

#include <cmath>
#include <limits>

#include "runtime/display/Sprite.h"

// A container with a size of its own. Changes are batched, so layout() runs at most once per frame.
class Component : public Sprite {
 public:
  Component() { invalidate(); }

  // By default, a component is as large as its children. Setting a size doesn't scale them.
  double width() const override { return std::isnan(width_) ? Sprite::width() : width_; }
  double height() const override { return std::isnan(height_) ? Sprite::height() : height_; }
  void setWidth(double width) override;
  void setHeight(double height) override;

  void invalidate();
  // Calls layout() immediately.
  void revalidate();

 protected:
  virtual void layout() {}
  // Ignores children outside the component's area, because they are usually scrolled out of view.
  Rect contentBounds() const override {
    const bool sized = !std::isnan(width_) && !std::isnan(height_);
    return sized ? Rect{0, 0, width_, height_} : Sprite::contentBounds();
  }

  double width_ = std::numeric_limits<double>::quiet_NaN();
  double height_ = std::numeric_limits<double>::quiet_NaN();
};
