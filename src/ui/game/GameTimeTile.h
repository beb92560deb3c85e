#pragma once

#include "ui/game/GameSprite.h"

// The icon of something that runs out, with a bar and a short text for the time left.
class GameTimeTile : public GameSprite {
 public:
  explicit GameTimeTile(bool clickable = true);

  void setAsset(const std::string& icon);        // a content path
  void setTime(double remaining, double total);  // milliseconds
  virtual void onClick() {}
};
