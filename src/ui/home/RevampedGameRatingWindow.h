#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Asks for one to five stars. Few lead to the contact page, many to the device's store.
class RevampedGameRatingWindow : public BasicWindow {
 public:
  RevampedGameRatingWindow();

 private:
  void rateGame(int stars);
};
