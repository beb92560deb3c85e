#include "ui/utility/Glow.h"

#include "runtime/core/Loop.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Pictures.h"

Glow::Glow(DisplayObject* target, const Util::GlowLook& look) : target_(target) {
  mouseEnabled = mouseChildren = false;
  add(Util::getBitmap(*target, {.color = look.color,
                                .blur = look.blur,
                                .strength = look.strength,
                                .inner = look.inner,
                                .knockout = true}));
  Loop::turn().on(event::frame, this, &Glow::pulse);
  pulse();
}

void Glow::followTarget() {
  follows_ = true;
  pulse();
}

void Glow::pulse() {
  if (follows_) {
    DisplayObject* target = target_.get();
    if (!target || target->parent() != parent()) return remove();
    setPosition(target->position());
    setShift(target->shift());
    setScaleX(target->scaleX());
    setScaleY(target->scaleY());
    setVisible(target->visible());
  }
  setAlpha(Util::pingPong(0, 255, static_cast<int>(Loop::now() / 2)) / 255.0);
}
