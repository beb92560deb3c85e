#pragma once

#include "ui/basicwindow/BasicWindow.h"

// The menu for settings, help, the account and the alchemy store.
class MoreInGameWindow : public BasicWindow {
 public:
  MoreInGameWindow();

 private:
  void addEntries(Sprite& menu);
  void showGamesService(Sprite& entry);
  void useGamesService();
  void onSignedIn(bool success);
  void askToSignOut();
  void linkDevice();
};
