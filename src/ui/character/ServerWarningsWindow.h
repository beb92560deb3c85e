#pragma once

#include "ui/game/GameSprite.h"

// What staff players should know of the static data and of the server.
class ServerWarningsWindow : public GameSprite {
 public:
  ServerWarningsWindow();
};
