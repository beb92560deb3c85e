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
  void redraw(const Rect& bounds);
  void pulse();

  const Weak<DisplayObject> target_;
  const Shadow look_;
  Rect seenBounds_;            // bounds of the object in the previous frame
  Rect drawnBounds_;           // bounds of the object when the glow was drawn
  double drawnScale_ = 0;      // scale of the screen when the glow was drawn
  bool hasNewPicture_ = true;  // true if the object's picture has changed since then
};
