#pragma once

#include <map>

#include "model/assets/AssetPath.h"
#include "ui/game/GameSprite.h"

// Loads art and draws each of its frames once, so that it appears without delay later. The
// rehearsal must be on the stage, but it is invisible.
class Rehearsal : public GameSprite {
 public:
  Rehearsal();

  // `scale` is the scale at which the art will be shown. Each path is drawn only once.
  void rehearse(const AssetPath& art, double scale);

 protected:
  void draw(Painter& painter) const override;

 private:
  struct Progress {
    int frame = 1;  // next frame to draw
    bool secondPass = false;
  };
  mutable std::map<const DisplayObject*, Progress> progress_;
};
