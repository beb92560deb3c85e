#pragma once

#include <functional>
#include <list>
#include <vector>

#include "runtime/core/Geometry.h"
#include "runtime/render/Pixels.h"

// A drawing rendered as pixels.
struct Raster {
  static constexpr double sketch = 0;  // wantedScale of a small sketch

  double wantedScale;  // requested scale
  double scale;        // pixels per unit, less than requested if the raster would be too large
  Rect area;           // the part of the drawing that the pixels show
  Ref<Pixels> pixels = {};
  mutable bool isUploading = false;  // true while some pixels still have to be uploaded
};

// The rasters of one drawing. All drawings share a memory budget. Once it is used up, rasters that
// haven't been shown recently are deleted.
class Rasters {
 public:
  Rasters() = default;
  Rasters(const Rasters&) = delete;
  ~Rasters();

  const Raster* add(Raster raster);
  // Returns the sharpest raster that was made for this scale, or null.
  const Raster* find(double wantedScale);
  // Returns the raster with the nearest scale among those that `willDo` accepts. Returns null if
  // there is none.
  const Raster* nearest(double scale, const std::function<bool(const Raster&)>& willDo);

  // Returns the maximum number of pixels for the next raster, which shrinks as memory fills up.
  static double room();
  // Number of pixels that are currently being rendered in the background.
  static inline double pendingPixels = 0;

 private:
  struct Kept {
    Raster raster;
    Rasters* owner;
    double used;  // time of the last request
  };
  using Place = std::list<Kept>::iterator;
  struct Memory;

  const Raster* use(Place place);

  std::vector<Place> places_;
};
