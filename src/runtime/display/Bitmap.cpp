/*
 * Draws an image at its size in units and hands pointer hits to the parent sprite, never to the
 * bitmap itself.
 */
#include "runtime/display/Bitmap.h"

#include "runtime/display/Sprite.h"
#include "runtime/render/Painter.h"

void Bitmap::setPixels(Ref<Pixels> pixels, double pixelsPerUnit) {
  pixels_ = std::move(pixels);
  pixelsPerUnit_ = pixelsPerUnit;
  changed();
}

void Bitmap::draw(Painter& painter) const {
  if (pixels_) painter.picture(*pixels_, contentBounds());
}

Rect Bitmap::contentBounds() const {
  if (!pixels_) return {};
  // An image 200 pixels wide at 2 pixels per unit is 100 units wide.
  return {0, 0, pixels_->width() / pixelsPerUnit_, pixels_->height() / pixelsPerUnit_};
}

DisplayObject* Bitmap::pointerTarget(Point local) {
  return covers(local) && parent()->mouseEnabled ? parent() : nullptr;
}
