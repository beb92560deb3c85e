/*
 * Postpones layout() to the layout phase. The listener is removed before layout() runs, so an
 * invalidate() during it requests another pass.
 */
#include "ui/utility/Component.h"

#include "runtime/core/Loop.h"

void Component::setWidth(double width) {
  width_ = width;
  invalidate();
}

void Component::setHeight(double height) {
  height_ = height;
  invalidate();
}

void Component::invalidate() { Loop::phases().on(event::layout, this, &Component::revalidate); }

void Component::revalidate() {
  Loop::phases().off(event::layout, this, &Component::revalidate);
  layout();
}
