#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Asks the player to rate the game. Opens the device's store after four or five stars, and the
// support page after fewer.
class RevampedGameRatingWindow : public BasicWindow {
 public:
  RevampedGameRatingWindow();

 private:
  void rateGame(int stars);
};
