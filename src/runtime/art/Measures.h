#pragma once

#include <string>
#include <vector>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// What is known of a drawing before it is shown.
struct Measures {
  static constexpr double sketchSide = 128;  // pixels along the longer side

  Rect box;           // around the shape, without what filters and markers add, such as shadows
  Rect area;          // with them
  RawPicture sketch;  // of the box; none when nothing is drawn
  double time = 0;    // milliseconds that the sketch took; 0 when the build has made it

  static Measures of(const std::string& svg);
};

// Where a sketch shows something that a player would press.
class Coverage {
 public:
  Coverage() = default;
  explicit Coverage(const RawPicture& sketch);
  bool empty() const { return drawn_.empty(); }
  bool at(double right, double down) const;  // as shares of the width and height

 private:
  int width_ = 0, height_ = 0;
  std::vector<bool> drawn_;
};
