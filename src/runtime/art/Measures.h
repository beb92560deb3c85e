#pragma once

#include <string>
#include <vector>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// Measurements of a drawing, taken before it is shown.
struct Measures {
  static constexpr double sketchSide = 128;  // pixels along the longer side

  Rect box;           // bounding box of the shape, without filters and markers
  Rect area;          // bounding box including filters and markers, such as shadows
  RawPicture sketch;  // a small rendering of the box, empty if nothing is drawn
  double time = 0;    // milliseconds needed to render the sketch, or 0 if unknown

  static Measures of(const std::string& svg);
};

// Remembers where a sketch is opaque enough to be clicked.
class Coverage {
 public:
  Coverage() = default;
  explicit Coverage(const RawPicture& sketch);
  bool empty() const { return drawn_.empty(); }
  bool at(double right, double down) const;  // relative position, from 0 to 1

 private:
  int width_ = 0, height_ = 0;
  std::vector<bool> drawn_;
};
