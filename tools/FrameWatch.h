#pragma once

#include <string>

#include "runtime/core/Object.h"

// Draws every frame of a script as in a player's game, and reports slow ones. The time of a frame
// is the CPU time that the game has used since the previous frame, plus the time needed to draw the
// frame.
class FrameWatch : public Object {
 public:
  explicit FrameWatch(double limit);  // milliseconds

  // Returns the slow frames since the last call as one line, or an empty string.
  std::string takeSlowFrames();

 private:
  void draw();

  const double limit_;
  double began_;
  std::string slow_;
};
