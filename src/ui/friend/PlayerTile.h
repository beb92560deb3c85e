#pragma once

#include <string>
#include <string_view>

#include "ui/game/GameSprite.h"

class BasicWindow;
class RowList;

// Shows a player's name, and a medal with its first letter. The artwork must contain nameTxt and a
// PlayerMedal named medalMC.
class PlayerTile : public GameSprite {
 public:
  static constexpr double PITCH = 52;

  PlayerTile(std::string_view symbol, int charID, const std::string& name,
             const std::string& initials = "");
};

// Fills a window with the drawing `symbol`, and returns its list of PlayerTiles.
RowList& setPlayerList(BasicWindow& window, std::string_view symbol);
