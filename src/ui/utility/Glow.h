#pragma once

#include "runtime/render/Pixels.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Effects.h"

// A decoration that doesn't change its parent's size. Presses on it go to the parent.
class Ornament : public GameSprite {
 public:
  Ornament() { mouseEnabled = mouseChildren = false; }

 protected:
  Rect contentBounds() const override { return {}; }
};

// A pulsing glow in the shape of an object, in that object's coordinates. It is drawn when it first
// becomes visible, and redrawn after the object changes its size or loads a picture.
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
