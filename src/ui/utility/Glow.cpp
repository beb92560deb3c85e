#include "ui/utility/Glow.h"

#include <vector>

#include "Droskans.h"
#include "runtime/core/Loop.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Pictures.h"

Glow::Glow(DisplayObject* target, const Util::GlowLook& look)
    : target_(target),
      look_{.color = look.color,
            .blur = look.blur,
            .strength = look.strength,
            .inner = look.inner,
            .knockout = true} {
  name = "glow";
  Loop::phases().on(event::layout, this, &Glow::follow);
  Loop::phases().on(event::frame, this, &Glow::pulse);
  for (Name arrived : {event::render, event::complete})
    target->on(arrived, this, [this] { drawnScale_ = 0; });
}

void Glow::follow() {
  if (!target_ || !Util::isShown(this)) return;
  const Rect bounds = target_->bounds();
  // Wait until the size stops changing, instead of redrawing the glow in every frame.
  const bool moving = std::exchange(seenBounds_, bounds) != bounds;
  if ((bounds == drawnBounds_ || moving) && drawnScale_ == Droskans::STAGE_SCALE()) return;
  drawnBounds_ = bounds;
  drawnScale_ = Droskans::STAGE_SCALE();

  // Hide other ornaments while taking the picture, because they aren't part of the object's shape.
  std::vector<DisplayObject*> ornaments;
  const auto* holder = dynamic_cast<const Sprite*>(target());
  for (int i = 0; holder && i < holder->count(); ++i)
    if (dynamic_cast<Ornament*>(holder->at(i)) && holder->at(i)->visible())
      ornaments.push_back(holder->at(i));
  for (DisplayObject* each : ornaments) each->setVisible(false);
  removeChildren();
  add(Util::getBitmap(*target(), look_));
  for (DisplayObject* each : ornaments) each->setVisible(true);
}

void Glow::pulse() {
  if (Util::isShown(this))
    setAlpha(Util::pingPong(0, 255, static_cast<int>(Loop::now() / 2)) / 255.0);
}
