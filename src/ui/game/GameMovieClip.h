/*
 * Combines a Clip with GameDisplay, which reaches the clip through sprite().
 */
#pragma once

#include "runtime/display/Clip.h"
#include "ui/game/GameDisplay.h"

// A GameSprite with a timeline.
class GameMovieClip : public Clip, public GameDisplay {
 public:
  // Hides the base method without overriding it: addBGAroundResources() still uses an alpha of
  // 0.75.
  Sprite& addBG(const Backdrop& backdrop = {.alpha = 0.6}) { return GameDisplay::addBG(backdrop); }

 protected:
  Sprite& sprite() override { return *this; }
};
