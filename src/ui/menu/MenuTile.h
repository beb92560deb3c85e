#pragma once

#include <functional>
#include <string>

#include "runtime/display/TextField.h"
#include "ui/game/GameSprite.h"

// A tile of the top bar: a picture and a number that follows the player's record.
class MenuTile : public GameSprite {
 public:
  // `icon` is the path of the picture below the content host, `value` what stands on the tile.
  MenuTile(const std::string& icon, std::function<std::string()> value);

  void update() override;

 private:
  std::function<std::string()> value_;
  TextField& valueTxt_;
};
