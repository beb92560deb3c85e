#pragma once

#include "ui/game/GameSprite.h"

// Shows an icon with the remaining time as a bar and a short text.
class GameTimeTile : public GameSprite {
 public:
  explicit GameTimeTile(bool clickable = true);

  void setAsset(const std::string& icon);        // content path
  void setTime(double remaining, double total);  // milliseconds
  virtual void onClick() {}
};
