#include "runtime/art/Measures.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "runtime/art/SvgLibrary.h"
#include "runtime/core/Aside.h"

namespace {

bool isDrawn(std::uint32_t pixel) { return pixel >> 24 >= 3; }

// A small rendering of an area, and the part of the area that isn't empty.
struct Sketch {
  RawPicture picture;
  Rect extent{};
  double step;  // width of a pixel in the drawing's units

  Sketch(const std::string& svg, const Rect& area) {
    const double scale = Measures::sketchSide / std::max(area.width, area.height);
    const int width = std::max(1, int(std::ceil(area.width * scale)));
    const int height = std::max(1, int(std::ceil(area.height * scale)));
    picture = SvgLibrary::draw(svg, area, width, height);
    step = area.width / width;
    const double down = area.height / height;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        if (isDrawn(picture.data[std::size_t(y) * width + x]))
          extent = extent.united({area.x + x * step, area.y + y * down, step, down});
      }
    }
  }
};

// Corrects a bounding box from librsvg where it doesn't match the sketch.
Rect tightened(const Rect& box, const Sketch& sketch) {
  if (sketch.extent.empty()) return box;
  const auto tight = [&](double exact, double seen) {
    return std::fabs(exact - seen) <= 1.5 * sketch.step ? exact : seen;
  };
  const double left = tight(box.x, sketch.extent.x), top = tight(box.y, sketch.extent.y);
  return {left, top, tight(box.right(), sketch.extent.right()) - left,
          tight(box.bottom(), sketch.extent.bottom()) - top};
}

// Disables filters and markers, so that only the shape itself is measured.
std::string withoutFiltersAndMarkers(std::string svg) {
  for (const char* name : {" filter=", " marker-start=", " marker-mid=", " marker-end="})
    for (auto at = svg.find(name); at != svg.npos; at = svg.find(name, at))
      svg[at + 1] = 'x';  // unknown attributes are ignored
  return svg;
}

}  // namespace

Measures Measures::of(const std::string& svg) {
  const std::string shape = withoutFiltersAndMarkers(svg);
  const Rect box = SvgLibrary::box(shape);
  constexpr double farthest = 1e6;
  if (!(std::max(std::fabs(box.x), std::fabs(box.y)) < farthest &&
        std::max(box.width, box.height) < farthest))
    throw std::runtime_error("artwork: a drawing is too large");
  if (box.empty()) return {};

  const double began = threadMilliseconds();
  Sketch sketch(shape, box);
  const double time = threadMilliseconds() - began;
  const Rect tight = tightened(box, sketch);
  if (tight != box) sketch = Sketch(shape, tight);
  Rect area = tight;
  if (shape != svg) {
    // The size of a marker depends on the width of its line, so a marker can be much larger than a
    // short line.
    const double least = svg.find(" marker-") == svg.npos ? 30 : 300;
    const double room = std::max(least, 0.25 * std::max(tight.width, tight.height));
    const Sketch shadows(svg, tight.grown(room));
    area = tight.united(shadows.extent.grown(shadows.step));
  }
  return {tight, area, std::move(sketch.picture), time};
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
