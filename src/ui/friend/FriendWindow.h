#pragma once

#include "ui/basicwindow/BasicWindow.h"

// The friends, their gifts, and the field that adds one by player ID.
class FriendWindow : public BasicWindow {
 public:
  FriendWindow();

 private:
  void update() override;
  void addFriend();
  void doGiftCount();
  void showGiftCount(int count);
  void collect();
  void giftAll();
};
