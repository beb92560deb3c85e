#pragma once

#include "runtime/display/Sprite.h"
#include "runtime/display/TextField.h"

// Shows the frame rate and the amount of data loaded so far.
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
