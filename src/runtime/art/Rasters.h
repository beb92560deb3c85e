#pragma once

#include <functional>
#include <list>
#include <vector>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// A drawing in pixels.
struct Raster {
  double wantedScale;  // 0 for a sketch
  double scale;        // pixels for each unit: less when it would grow too large
  Rect area;           // what the pixels show
  Ref<Pixels> pixels = {};
  mutable bool isNew = false;  // drawn beside the loop, and not shown yet
};

// The rasters of one drawing. Those of all drawings share one memory: beyond a budget, it forgets
// those that were not shown lately.
class Rasters {
 public:
  Rasters() = default;
  Rasters(const Rasters&) = delete;
  ~Rasters();

  const Raster* add(Raster raster);
  // The sharpest that was made for this scale, if any.
  const Raster* find(double wantedScale);
  // The one whose scale is nearest, of those that will do.
  const Raster* nearest(double scale, const std::function<bool(const Raster&)>& willDo);

  // How many pixels the next one may have. What is on the screen can't be forgotten: the more there
  // is of it, the coarser is what comes next.
  static double room();
  // Pixels that are being drawn beside the loop, and will need room.
  static inline double underWay = 0;

 private:
  struct Kept {
    Raster raster;
    Rasters* owner;
    double used;  // when it was last asked for
  };
  using Place = std::list<Kept>::iterator;
  struct Memory;

  const Raster* use(Place place);

  std::vector<Place> places_;
};
