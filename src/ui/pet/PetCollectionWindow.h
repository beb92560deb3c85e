#pragma once

#include "ui/basicwindow/BasicWindow.h"

// Shows the player's progress in each pet collection, and the resulting bonuses for each element.
class PetCollectionWindow : public BasicWindow {
 public:
  PetCollectionWindow();
};
