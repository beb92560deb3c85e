#pragma once

#include <map>

#include "model/assets/AssetPath.h"
#include "ui/game/GameSprite.h"

class Asset;

// Loads and draws art in advance, so that it later appears without delay. This object is invisible,
// but it must be on the stage.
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

  bool drawAsset(Painter& painter, Asset& asset) const;

  mutable std::map<const DisplayObject*, Progress> progress_;
};
