/*
 * Combines shared pixels with the density that turns their size into units. Drawing, bounds and
 * pointer hits all follow from these two.
 */
#pragma once

#include "runtime/display/DisplayObject.h"
#include "runtime/render/Pixels.h"

// Shows an image. Several bitmaps can share the same pixels.
class Bitmap : public DisplayObject {
 public:
  explicit Bitmap(Ref<Pixels> pixels = {}, double pixelsPerUnit = 1)
      : pixels_(std::move(pixels)), pixelsPerUnit_(pixelsPerUnit) {}

  const Ref<Pixels>& pixels() const { return pixels_; }
  void setPixels(Ref<Pixels> pixels, double pixelsPerUnit = 1);

 protected:
  void draw(Painter& painter) const override;
  Rect contentBounds() const override;
  DisplayObject* pointerTarget(Point local) override;

 private:
  Ref<Pixels> pixels_;
  // Must not be 0, because contentBounds() divides by it.
  double pixelsPerUnit_;
};
