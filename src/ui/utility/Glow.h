#pragma once

#include "ui/game/GameSprite.h"
#include "ui/utility/Effects.h"

// A pulsing glow in the shape of another object. It is drawn once; only its opacity changes.
class Glow : public GameSprite {
 public:
  Glow(DisplayObject* target, const Util::GlowLook& look);

  DisplayObject* target() const { return target_.get(); }
  // Stays where the object is, and ends once that has left the glow's container.
  void followTarget();

 private:
  void pulse();

  Weak<DisplayObject> target_;
  bool follows_ = false;
};
