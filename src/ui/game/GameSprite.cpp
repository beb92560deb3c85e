#include "ui/game/GameSprite.h"

#include "Droskans.h"
#include "runtime/display/Stage.h"
#include "ui/utility/Effects.h"

void GameSprite::standAtCenter() {
  setPosition(Droskans::CENTER());
  Droskans::STAGE()->on(event::resize, this, [this, center = Droskans::CENTER()]() mutable {
    const Point now = Droskans::CENTER();
    setPosition(now.x + (x() - center.x), now.y + (y() - center.y));
    center = now;
  });
}

void GameSprite::disable() {
  disabled_ = true;
  GameDisplay::disable();
}

void GameSprite::enable() {
  disabled_ = false;
  GameDisplay::enable();
}

void GameSprite::tweenOut() { Util::tweenOut(this, {.dy = Util::TWEEN_POSITION_OFFSET}); }
