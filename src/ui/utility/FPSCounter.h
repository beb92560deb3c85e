#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"

// Shows how many frames a second there are, and how much data has been loaded.
class FPSCounter : public Sprite {
 public:
  FPSCounter();

 private:
  void count();
  void show(double rate);

  TextField &rate_, &memory_;
  int frames_ = 0;
  double since_;
};
