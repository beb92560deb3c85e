#pragma once

#include <cmath>
#include <limits>

#include "runtime/display/Sprite.h"

// A container with a size of its own, laid out anew once a frame at the most after it has changed.
class Component : public Sprite {
 public:
  Component() { invalidate(); }

  // The size that was set, else that of the children. Setting it scales nothing.
  double width() const override { return std::isnan(width_) ? Sprite::width() : width_; }
  double height() const override { return std::isnan(height_) ? Sprite::height() : height_; }
  void setWidth(double width) override;
  void setHeight(double height) override;

  void invalidate();
  // Lays the component out now.
  void revalidate();

 protected:
  virtual void layout() {}
  // What lies outside the size of its own does not count: mostly it is scrolled out of view.
  Rect contentBounds() const override {
    const bool sized = !std::isnan(width_) && !std::isnan(height_);
    return sized ? Rect{0, 0, width_, height_} : Sprite::contentBounds();
  }

  double width_ = std::numeric_limits<double>::quiet_NaN();
  double height_ = std::numeric_limits<double>::quiet_NaN();
};
