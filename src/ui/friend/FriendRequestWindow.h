#pragma once

#include "ui/basicwindow/BasicWindow.h"

class RowList;

// Lists the pending friend requests. Closes when all of them have been answered.
class FriendRequestWindow : public BasicWindow {
 public:
  FriendRequestWindow();

 private:
  void onChange();
  void updateTiles();

  RowList& list_;
};
