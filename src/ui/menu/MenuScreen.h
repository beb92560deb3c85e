#pragma once

#include <vector>

#include "ui/game/GameSprite.h"

class MenuTile;

// The hub of the game after the log-in: the top bar over the page that the player is on. It closes
// when the player has logged out.
class MenuScreen : public GameSprite {
 public:
  MenuScreen();

  void doLogout();
  bool doBack() override;

 private:
  void place();
  void update() override;

  Sprite &background_, &badge_, &logout_;
  std::vector<Ref<MenuTile>> tiles_;  // from the right edge to the left
};
