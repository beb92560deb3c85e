#pragma once

#include <map>

#include "model/assets/AssetPath.h"
#include "ui/game/GameSprite.h"

// Loads art and draws every frame of it once, so that nothing holds up a frame when the art really
// shows. It has to stand on the screen, where it can't be seen.
class Rehearsal : public GameSprite {
 public:
  Rehearsal();

  // At the scale at which it will show. Each path counts once.
  void rehearse(const AssetPath& art, double scale);

 protected:
  void draw(Painter& painter) const override;

 private:
  struct Progress {
    int frame = 1;  // the next to draw
    bool again = false;
  };
  mutable std::map<const DisplayObject*, Progress> progress_;
};
