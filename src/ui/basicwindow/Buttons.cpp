/*
 * Gives a skin or a tile the behaviour of a button, with a hand cursor and feedback when it is
 * pressed.
 */
#include "ui/basicwindow/Buttons.h"

#include "runtime/art/Art.h"
#include "ui/utility/Glow.h"

RevampedSimpleButtonWithSkin::RevampedSimpleButtonWithSkin(const Ref<DisplayObject>& skin)
    : skin_(skin) {
  add(skin);
  // The button as a whole is the pointer's target, not the parts of its skin.
  mouseChildren = false;
  handCursor = true;
  Util::addPressFeedback(this, {.over = 20, .down = -20, .scale = 0.95}, skin);
}

void RevampedSimpleButtonWithSkin::setCustomGlow(const Ref<Glow>& glow) {
  Util::removeGlow(this);
  add(glow);
}

StoneTileButton::StoneTileButton() : RevampedSimpleButtonWithSkin(Art::create("StoneTile")) {}

ClickableGameSprite::ClickableGameSprite() {
  handCursor = true;
  Util::addPressFeedback(this);
}

DisplayObject* ClickableGameSprite::pointerTarget(Point local) {
  return mouseEnabled ? GameSprite::pointerTarget(local) : nullptr;
}
