#pragma once

#include "runtime/render/Pixels.h"
#include "ui/game/GameSprite.h"
#include "ui/utility/Effects.h"

// A child that adorns its parent: it goes wherever that goes, but adds nothing to its size and
// takes no pointer.
class Ornament : public GameSprite {
 public:
  Ornament() { mouseEnabled = mouseChildren = false; }

 protected:
  Rect contentBounds() const override { return {}; }
  bool covers(Point) const override { return false; }
};

// Light or shade in the shape of an object, in that object's coordinates. It is drawn once it can
// be seen, and again only when the object has come to rest in another size or a picture in it
// arrives.
class Halo : public Ornament {
 public:
  Halo(DisplayObject* target, const Shadow& look);

  DisplayObject* target() const { return target_.get(); }

 protected:
  bool inSight() const;

 private:
  void follow();

  const Weak<DisplayObject> target_;
  const Shadow look_;
  Rect drawnBounds_, seenBounds_;
  double drawnScale_ = 0;
};

// A halo that pulses.
class Glow : public Halo {
 public:
  Glow(DisplayObject* target, const Util::GlowLook& look);

 private:
  void pulse();
};
