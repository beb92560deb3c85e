/*
 * Implements centring, flattening to a bitmap, disabling and the closing animation, mostly by
 * calling Util and GameDisplay.
 */
#include "ui/game/GameSprite.h"

#include "Droskans.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Pictures.h"

void GameSprite::standAtCenter() {
  setPosition(Droskans::DEFAULT_CENTER);
  Util::anchor(this, Util::POSITION_CENTER);
}

void GameSprite::convertToBitmap() {
  if (converted_) return;
  converted_ = true;

  // Take the picture first, because the next two lines erase what it shows.
  const Ref<Bitmap> picture = Util::getBitmap(*this);
  removeChildren();
  graphics().clear();
  add(picture);
}

void GameSprite::disable() {
  // While this is set, doBack() returns false without calling the handler.
  disabled_ = true;
  GameDisplay::disable();
}

void GameSprite::enable() {
  disabled_ = false;
  GameDisplay::enable();
}

void GameSprite::tweenOut() { Util::tweenOut(this, {.dy = Util::TWEEN_POSITION_OFFSET}); }
