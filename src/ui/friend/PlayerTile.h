#pragma once

#include <string>
#include <string_view>

#include "ui/game/GameSprite.h"

class BasicWindow;
class RowList;

// A player by name, beside a medal with its first letter whose colour is always the same for them.
// The artwork has nameTxt and a PlayerMedal called medalMC.
class PlayerTile : public GameSprite {
 public:
  static constexpr double PITCH = 52;

  PlayerTile(std::string_view symbol, int charID, const std::string& name,
             const std::string& initials = "");
};

// Makes a symbol the window's content and gives the list of such tiles in its placeholderTiles.
RowList& setPlayerList(BasicWindow& window, std::string_view symbol);
