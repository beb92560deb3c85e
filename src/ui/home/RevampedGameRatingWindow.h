#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Asks the player to rate the game. Four or five stars open the device's store, and fewer open the
// support page.
class RevampedGameRatingWindow : public BasicWindow {
 public:
  RevampedGameRatingWindow();

 private:
  void rateGame(int stars);
};
