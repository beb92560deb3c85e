#include "runtime/art/Rasters.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "runtime/core/Loop.h"

namespace {

constexpr double budget = 38 << 20;   // bytes, exceeded only by rasters that are still needed
constexpr double limit = 256 << 20;   // bytes; the closer it is, the coarser are new rasters
constexpr double gracePeriod = 1000;  // milliseconds

double bytes(const Raster& raster) {
  return 4.0 * raster.pixels->width() * raster.pixels->height();
}

}  // namespace

struct Rasters::Memory {
  std::list<Kept> all;  // most recently used first
  double bytes = 0;
  double now = 0, before = 0;  // the last two times at which something was drawn

  static Memory& get() {
    static auto* memory = new Memory;  // drawings may outlive static objects
    return *memory;
  }

  // Returns the current time, and remembers when something was drawn.
  double time() {
    if (Loop::now() != now) {
      before = now;
      now = Loop::now();
    }
    return now;
  }

  void remove(Place place) {
    bytes -= ::bytes(place->raster);
    std::erase(place->owner->places_, place);
    all.erase(place);
  }

  void forgetUnused() {
    // Keep the rasters of the last two frames, because they may still be on the screen.
    const double stillNeeded = std::min(before, now - gracePeriod);
    while (bytes > budget && all.back().used < stillNeeded) remove(std::prev(all.end()));
  }
};

Rasters::~Rasters() {
  while (!places_.empty()) Memory::get().remove(places_.back());
}

const Raster* Rasters::add(Raster raster) {
  Memory& memory = Memory::get();
  memory.bytes += bytes(raster);
  memory.all.push_front({std::move(raster), this, memory.time()});
  places_.push_back(memory.all.begin());
  memory.forgetUnused();
  return &memory.all.front().raster;
}

const Raster* Rasters::use(Place place) {
  Memory& memory = Memory::get();
  place->used = memory.time();
  memory.all.splice(memory.all.begin(), memory.all, place);
  return &place->raster;
}

const Raster* Rasters::find(double wantedScale) {
  // There can be several rasters for this scale, because a coarse one may have been replaced.
  std::optional<Place> sharpest;
  for (const Place place : places_) {
    const Raster& raster = place->raster;
    if (raster.wantedScale != wantedScale) continue;
    if (!sharpest || raster.scale > (*sharpest)->raster.scale) sharpest = place;
  }
  return sharpest ? use(*sharpest) : nullptr;
}

const Raster* Rasters::nearest(double scale, const std::function<bool(const Raster&)>& willDo) {
  std::optional<Place> nearest;
  double shortestDistance = INFINITY;
  for (const Place place : places_) {
    if (!willDo(place->raster)) continue;
    // Compare ratios, so that half the scale is as far away as twice the scale.
    const double distance = std::fabs(std::log(place->raster.scale / scale));
    if (distance >= shortestDistance) continue;
    nearest = place;
    shortestDistance = distance;
  }
  return nearest ? use(*nearest) : nullptr;
}

double Rasters::room() {
  constexpr double bytesPerPixel = 4;
  const double unused = (limit - Memory::get().bytes) / bytesPerPixel - pendingPixels;
  // Use at most half of the remaining memory.
  return std::max(unused, 0.0) / 2;
}
