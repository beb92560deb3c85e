#pragma once

#include "runtime/render/Pixels.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Effects.h"

// A decoration that ignores the pointer and doesn't affect its parent's size.
class Ornament : public GameSprite {
 public:
  Ornament() { mouseEnabled = mouseChildren = false; }

 protected:
  Rect contentBounds() const override { return {}; }
};

// A pulsing glow in the shape of an object. It is redrawn when the object's size or picture
// changes.
class Glow : public Ornament {
 public:
  Glow(DisplayObject* target, const Util::GlowLook& look);

  DisplayObject* target() const { return target_.get(); }

 private:
  bool covers(Point) const override { return false; }
  void follow();
  void pulse();

  const Weak<DisplayObject> target_;
  const Shadow look_;
  Rect drawnBounds_, seenBounds_;
  double drawnScale_ = 0;
};
