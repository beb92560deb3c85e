#include "runtime/art/Measures.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "runtime/art/SvgLibrary.h"
#include "runtime/core/Aside.h"

namespace {

bool isDrawn(std::uint32_t pixel) { return pixel >> 24 >= 3; }

// A small rendering of an area.
struct Sketch {
  RawPicture picture;
  Rect extent;  // the part of the area that isn't empty
  double step;  // width of a pixel in the drawing's units
};

// Returns the bounding box of everything drawn in a picture that shows this area.
Rect extentOf(const RawPicture& picture, const Rect& area) {
  const double across = area.width / picture.width, down = area.height / picture.height;
  Rect extent;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      if (isDrawn(picture.data[std::size_t(y) * picture.width + x]))
        extent = extent.united({area.x + x * across, area.y + y * down, across, down});
    }
  }
  return extent;
}

Sketch sketchOf(const std::string& svg, const Rect& area) {
  const double scale = Measures::sketchSide / std::max(area.width, area.height);
  const int width = std::max(1, int(std::ceil(area.width * scale)));
  const int height = std::max(1, int(std::ceil(area.height * scale)));
  RawPicture picture = SvgLibrary::draw(svg, area, width, height);
  const Rect extent = extentOf(picture, area);
  return {std::move(picture), extent, area.width / width};
}

// Corrects a bounding box from librsvg where it doesn't match the sketch.
Rect tightened(const Rect& box, const Sketch& sketch) {
  const Rect& seen = sketch.extent;
  if (seen.empty()) return box;

  // The sketch is only accurate to a pixel, so prefer the exact edge if both are close.
  const auto edge = [&](double exact, double drawn) {
    return std::fabs(exact - drawn) <= 1.5 * sketch.step ? exact : drawn;
  };
  const double left = edge(box.x, seen.x), right = edge(box.right(), seen.right());
  const double top = edge(box.y, seen.y), bottom = edge(box.bottom(), seen.bottom());
  return {left, top, right - left, bottom - top};
}

// Disables filters and markers, so that only the shape itself is measured.
std::string withoutFiltersAndMarkers(std::string svg) {
  for (const char* name : {" filter=", " marker-start=", " marker-mid=", " marker-end="}) {
    for (auto at = svg.find(name); at != svg.npos; at = svg.find(name, at))
      svg[at + 1] = 'x';  // unknown attributes are ignored
  }
  return svg;
}

Rect boxOf(const std::string& shape) {
  const Rect box = SvgLibrary::box(shape);
  constexpr double farthest = 1e6;
  const bool isPossible = std::max(std::fabs(box.x), std::fabs(box.y)) < farthest &&
                          std::max(box.width, box.height) < farthest;
  if (!isPossible) throw std::runtime_error("artwork: a drawing is too large");
  return box;
}

// Returns how far around its box a drawing may have effects. This is a generous estimate.
double roomForEffects(const std::string& svg, const Rect& box) {
  // A marker grows with the width of its line, so it can be much larger than a short line.
  constexpr double roomForMarkers = 300, roomForFilters = 30;  // units
  const bool hasMarkers = svg.find(" marker-") != svg.npos;
  const double minRoom = hasMarkers ? roomForMarkers : roomForFilters;

  const double quarterOfBox = 0.25 * std::max(box.width, box.height);
  return std::max(minRoom, quarterOfBox);
}

// Returns the area of a drawing including its filters and markers. `box` is the area without them.
Rect areaWithEffects(const std::string& svg, const Rect& box) {
  const Rect searched = box.grown(roomForEffects(svg, box));
  const Sketch sketch = sketchOf(svg, searched);

  // The sketch is only accurate to a pixel.
  return box.united(sketch.extent.grown(sketch.step));
}

}  // namespace

Measures Measures::of(const std::string& svg) {
  const std::string shape = withoutFiltersAndMarkers(svg);
  const Rect roughBox = boxOf(shape);
  if (roughBox.empty()) return {};

  Measures measures;
  const double began = threadMilliseconds();
  Sketch sketch = sketchOf(shape, roughBox);
  measures.time = threadMilliseconds() - began;

  // The first sketch shows where the box is too large. If it is, draw the sketch again.
  measures.box = tightened(roughBox, sketch);
  if (measures.box != roughBox) sketch = sketchOf(shape, measures.box);
  measures.sketch = std::move(sketch.picture);

  const bool hasEffects = shape != svg;
  measures.area = hasEffects ? areaWithEffects(svg, measures.box) : measures.box;
  return measures;
}

Coverage::Coverage(const RawPicture& sketch) : width_(sketch.width), height_(sketch.height) {
  constexpr std::uint32_t glow = 64;  // fainter pixels belong to a glow, which can't be clicked
  for (const std::uint32_t pixel : sketch.data) drawn_.push_back(pixel >> 24 >= glow);
}

bool Coverage::at(double right, double down) const {
  if (drawn_.empty()) return false;
  const int x = std::min(int(right * width_), width_ - 1);
  const int y = std::min(int(down * height_), height_ - 1);
  return drawn_[std::size_t(y) * width_ + x];
}
