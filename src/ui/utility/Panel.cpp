/*
 * Nests two sprites, an outer view that carries the clip rectangle and an inner one that holds the
 * children, so the contents can move or be swapped while the clip stays in place.
 */
#include "ui/utility/Panel.h"

#include "runtime/art/Art.h"

Panel::Panel(Clipping clipping)
    : clips_(clipping == CLIPPED), view_(make<Sprite>()), contents_(make<Sprite>()) {
  view_->mouseEnabled = contents_->mouseEnabled = false;
  view_->add(contents_);
  // Panel's own add() would put the view into contents_, which is already inside the view.
  Sprite::add(view_);
}

void Panel::clear() {
  contents_->removeChildren();
  contents_->setPosition(0, 0);
  contents_->setScale(1);
}

void Panel::addMask() {
  clips_ = true;
  invalidate();
}

void Panel::setContents(const Ref<Sprite>& contents) {
  view_->replace(contents_, contents);
  contents_ = contents;
}

void Panel::layout() {
  if (clips_) view_->setClip(Rect{0, 0, width(), height()});
}

bool Panel::withinBounds(const DisplayObject* object) const {
  return object && object->bounds(this).intersects({0, 0, width(), height()});
}

void Panel::addBG() {
  graphics().clear();
  graphics().fill(0, 0);
  graphics().rect(0, 0, width(), height());
}

void Panel::addArtwork(const char* symbol, bool centered, double extraWidth, double extraHeight) {
  const Ref<Sprite> artwork = Art::create(symbol);
  artwork->mouseEnabled = false;
  artwork->setSize(width() + extraWidth, height() + extraHeight);
  // For artwork with its origin at the centre, this keeps the upper edge at 0: height 100 and
  // extraHeight 20 give a centre of 60 and a span from 0 to 120.
  if (centered) artwork->setPosition(width() / 2, height() / 2 + extraHeight / 2);
  insert(artwork, 0);
}
