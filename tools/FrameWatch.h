#pragma once

#include <string>

#include "runtime/core/Object.h"

// Draws every frame of a script as for a player, and tells which took too long. A frame's time is
// what the game's own thread works since the one before, and the clock until its pixels are there.
class FrameWatch : public Object {
 public:
  explicit FrameWatch(double limit);  // milliseconds

  // Gives the slow frames since the last call, in one line, or nothing.
  std::string tell();

 private:
  void draw();

  const double limit_;
  double began_;
  std::string slow_;
};
