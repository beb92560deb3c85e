#pragma once

#include <string>

#include "runtime/core/Object.h"

// Draws every frame of a script as in a player's game, and reports slow ones. The time of a frame
// is the work of the game's thread since the previous frame, and the time until the frame is drawn.
class FrameWatch : public Object {
 public:
  explicit FrameWatch(double limit);  // milliseconds

  // Returns the slow frames since the last call in one line, or an empty string.
  std::string takeSlowFrames();

 private:
  void draw();

  const double limit_;
  double began_;
  std::string slow_;
};
