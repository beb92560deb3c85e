#pragma once

#include "ui/game/GameDisplay.h"

// The base of nearly every screen, window, tile and control.
class GameSprite : public Sprite, public GameDisplay {
 public:
  // Whether the back key may act here while this is the topmost window.
  bool canDoBack = true;

  // Puts the sprite at the middle of the screen, and moves it along when the screen's size changes.
  void standAtCenter();

  // Shows a picture of itself in place of all that it holds. Only the first call counts.
  void convertToBitmap();

  bool doBack() override { return !disabled_ && GameDisplay::doBack(); }
  void disable() override;
  void enable() override;
  bool disabled() const { return disabled_; }

  // Called by the owner when what is shown has changed.
  virtual void update() {}

  // Slides down while fading out, then removes the sprite.
  virtual void tweenOut();

 protected:
  Sprite& sprite() override { return *this; }

 private:
  bool disabled_ = false, converted_ = false;
};
