#pragma once

#include <functional>

#include "ui/game/GameSprite.h"

class RowList;

// The player's friends, those who are online first, below a tile for the requests that wait. It
// follows the player's record.
class FriendList : public GameSprite {
 public:
  using Pick = std::function<void(int charID)>;

  FriendList(double width, double height, int columns, Pick pick);
  static FriendList& in(DisplayObject& placeholder, int columns, Pick pick);

  void setCurrentlyChatting(int charID);

 private:
  void invalidate();
  void update() override;

  RowList& list_;
  const Pick pick_;
  int chatting_ = 0;
};
