#pragma once

#include "ui/basicwindow/BasicWindow.h"

// How far the player is with each collection of pets, and what that adds for each element.
class PetCollectionWindow : public BasicWindow {
 public:
  PetCollectionWindow();
};
