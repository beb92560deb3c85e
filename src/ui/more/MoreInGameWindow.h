#pragma once

#include "ui/basicwindow/BasicWindow.h"

// The menu of all that stands outside play: settings, help, the account, the alchemy store.
class MoreInGameWindow : public BasicWindow {
 public:
  MoreInGameWindow();

 private:
  void showGamesService(Sprite& entry);
  void useGamesService();
  void link();
};
