#pragma once

#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;

// Shows the player's friends and gifts, with a field for adding a friend by player id.
class FriendWindow : public BasicWindow {
 public:
  FriendWindow();

 private:
  void update() override;
  void setUpInput();
  void addFriend();
  void doGiftCount();
  void showGiftCount(int count);
  void collect();
  void showCollected(DALCEvent& reply);
  void giftAll();
};
