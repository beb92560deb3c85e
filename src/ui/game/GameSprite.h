#pragma once

#include "ui/game/GameDisplay.h"

// Base class of nearly all screens, windows, tiles and controls.
class GameSprite : public Sprite, public GameDisplay {
 public:
  // Whether the back key works while this is the topmost window.
  bool canDoBack = true;

  // Places the sprite at the centre of the screen, and keeps it there when the screen size changes.
  void standAtCenter();

  // Replaces the contents with a bitmap. Further calls have no effect.
  void convertToBitmap();

  bool doBack() override { return !disabled_ && GameDisplay::doBack(); }
  void disable() override;
  void enable() override;
  bool disabled() const { return disabled_; }

  // Called by the owner when the displayed data has changed.
  virtual void update() {}

  // Slides down while fading out, then removes the sprite.
  virtual void tweenOut();

 protected:
  Sprite& sprite() override { return *this; }

 private:
  bool disabled_ = false, converted_ = false;
};
