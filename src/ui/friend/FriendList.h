#pragma once

#include <functional>

#include "ui/game/GameSprite.h"

class FriendData;
class RowList;

// Lists the player's friends, with those online first. A tile at the top shows new friend requests.
class FriendList : public GameSprite {
 public:
  using Pick = std::function<void(int charID)>;

  FriendList(double width, double height, int columns, Pick pick);
  static FriendList& in(DisplayObject& placeholder, int columns, Pick pick);

  void setCurrentlyChatting(int charID);

 private:
  void invalidate();
  void update() override;
  Ref<DisplayObject> createTile(const Ref<FriendData>& data);

  RowList& list_;
  const Pick pick_;
  int chatting_ = 0;
};
