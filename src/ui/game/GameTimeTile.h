#pragma once

#include "ui/game/GameSprite.h"

// An icon with a bar and a short text that show the remaining time.
class GameTimeTile : public GameSprite {
 public:
  explicit GameTimeTile(bool clickable = true);

  void setAsset(const std::string& icon);        // content path
  void setTime(double remaining, double total);  // milliseconds
  virtual void onClick() {}
};
