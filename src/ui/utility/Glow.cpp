#include "ui/utility/Glow.h"

#include <vector>

#include "Droskans.h"
#include "runtime/core/Loop.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Pictures.h"

namespace {

std::vector<DisplayObject*> visibleOrnaments(const DisplayObject& object) {
  const auto* holder = dynamic_cast<const Sprite*>(&object);
  if (!holder) return {};

  std::vector<DisplayObject*> ornaments;
  for (int i = 0; i < holder->count(); ++i) {
    DisplayObject* child = holder->at(i);
    if (dynamic_cast<Ornament*>(child) && child->visible()) ornaments.push_back(child);
  }
  return ornaments;
}

// Returns a picture of an object without its ornaments, because they aren't part of its shape.
Ref<Bitmap> pictureOf(const DisplayObject& object, const Shadow& look) {
  const std::vector<DisplayObject*> ornaments = visibleOrnaments(object);
  for (DisplayObject* each : ornaments) each->setVisible(false);
  const Ref<Bitmap> picture = Util::getBitmap(object, look);
  for (DisplayObject* each : ornaments) each->setVisible(true);
  return picture;
}

// A glow is a shadow in the glow's colour, without the object itself.
Shadow shadowFor(const Util::GlowLook& look) {
  return {.color = look.color,
          .blur = look.blur,
          .strength = look.strength,
          .inner = look.inner,
          .knockout = true};
}

}  // namespace

Glow::Glow(DisplayObject* target, const Util::GlowLook& look)
    : target_(target), look_(shadowFor(look)) {
  name = "glow";
  Loop::phases().on(event::layout, this, &Glow::follow);
  Loop::phases().on(event::frame, this, &Glow::pulse);
  for (Name pictureArrived : {event::render, event::complete})
    target->on(pictureArrived, this, [this] { hasNewPicture_ = true; });
}

// Redraws the glow if the object's size or picture or the scale of the screen has changed.
void Glow::follow() {
  if (!target_ || !Util::isShown(this)) return;

  const Rect bounds = target_->bounds();
  const bool isResizing = bounds != seenBounds_;
  seenBounds_ = bounds;
  // Wait until the size stops changing, instead of redrawing the glow in every frame.
  const bool hasNewSize = !isResizing && bounds != drawnBounds_;
  const bool hasNewScale = drawnScale_ != Droskans::STAGE_SCALE();
  if (hasNewSize || hasNewScale || hasNewPicture_) redraw(bounds);
}

void Glow::redraw(const Rect& bounds) {
  drawnBounds_ = bounds;
  drawnScale_ = Droskans::STAGE_SCALE();
  hasNewPicture_ = false;
  removeChildren();
  add(pictureOf(*target(), look_));
}

void Glow::pulse() {
  if (Util::isShown(this))
    setAlpha(Util::pingPong(0, 255, static_cast<int>(Loop::now() / 2)) / 255.0);
}
