#pragma once

#include "ui/game/GameSprite.h"

class PluginMessageEvent;

// The seconds that are left in a live battle until the server moves for whoever is due. It begins
// anew with each news of moves, as the server's own clock does.
class BattleTurnClock : public GameSprite {
 public:
  BattleTurnClock();

 private:
  void onMessage(PluginMessageEvent& event);
  void update() override;

  double end_;  // on the server's clock
};
