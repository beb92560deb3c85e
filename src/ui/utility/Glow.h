#pragma once

#include "runtime/render/Pixels.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Effects.h"

// A child that adorns its parent: it goes wherever that goes, but adds nothing to its size. A press
// on it means the parent.
class Ornament : public GameSprite {
 public:
  Ornament() { mouseEnabled = mouseChildren = false; }

 protected:
  Rect contentBounds() const override { return {}; }
};

// Pulsing light in the shape of an object, in that object's coordinates. It is drawn once it can be
// seen, and again only when the object has come to rest in another size or a picture in it arrives.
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
