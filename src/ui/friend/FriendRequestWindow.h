#pragma once

#include "ui/basicwindow/BasicWindow.h"

class RowList;

// Those who would like to be friends. It closes when the last one has an answer.
class FriendRequestWindow : public BasicWindow {
 public:
  FriendRequestWindow();

 private:
  void updateTiles();

  RowList& list_;
};
