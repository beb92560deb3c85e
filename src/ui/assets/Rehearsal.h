#pragma once

#include "model/assets/AssetPath.h"
#include "ui/game/GameSprite.h"

// Loads art and draws every frame of it once, so that nothing holds up a frame when the art really
// shows. It has to stand on the screen, below something that covers it.
class Rehearsal : public GameSprite {
 public:
  // At the scale at which it will show. Each path counts once.
  void rehearse(const AssetPath& art, double scale);

 protected:
  void draw(Painter& painter) const override;
};
