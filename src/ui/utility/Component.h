#pragma once

#include <cmath>
#include <limits>

#include "runtime/display/Sprite.h"

// A container that has a size of its own and calls layout() at most once per frame after changes.
class Component : public Sprite {
 public:
  Component() { invalidate(); }

  // Returns the size that was set, or the size of the children by default. Setting a size doesn't
  // scale the children.
  double width() const override { return std::isnan(width_) ? Sprite::width() : width_; }
  double height() const override { return std::isnan(height_) ? Sprite::height() : height_; }
  void setWidth(double width) override;
  void setHeight(double height) override;

  void invalidate();
  // Calls layout() immediately.
  void revalidate();

 protected:
  virtual void layout() {}
  // Ignores children outside the component's own size, because they are usually scrolled out of
  // view.
  Rect contentBounds() const override {
    const bool sized = !std::isnan(width_) && !std::isnan(height_);
    return sized ? Rect{0, 0, width_, height_} : Sprite::contentBounds();
  }

  double width_ = std::numeric_limits<double>::quiet_NaN();
  double height_ = std::numeric_limits<double>::quiet_NaN();
};
