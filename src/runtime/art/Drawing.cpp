#include "runtime/art/Drawing.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "runtime/art/SvgLibrary.h"
#include "runtime/core/Background.h"
#include "runtime/core/Flaws.h"
#include "runtime/render/TextureCache.h"

namespace {

// Maximum width and height of a raster in pixels. With its borders, it fits into a texture of 4096
// pixels, which even low-end graphics cards support.
constexpr double maxSide = 4090;
constexpr double maxArea = 24e6;                // pixels
constexpr double pixelsPerMillisecond = 15000;  // approximate speed of librsvg

}  // namespace

// A raster that is yet to be rendered, and its size in pixels.
struct Drawing::Plan {
  Raster raster;
  int width, height;
};

std::shared_ptr<const Drawing> Drawing::shared(std::string svg) {
  static auto& all = *new std::unordered_map<std::string_view, std::weak_ptr<const Drawing>>;
  if (const auto known = all.find(svg); known != all.end()) return known->second.lock();

  const auto forget = [](const Drawing* drawing) {
    // Remove the entry first, because its key is the text of the drawing.
    all.erase(drawing->svg_);
    delete drawing;
  };
  const std::shared_ptr<const Drawing> drawing(new Drawing(std::move(svg)), forget);
  all.emplace(drawing->svg_, drawing);
  if (MeasureFile::making())
    MeasureFile::add(drawing->svg_, drawing->box(), drawing->area(), drawing->sketch());
  return drawing;
}

std::shared_ptr<const Drawing> Drawing::single(std::string svg) {
  return std::shared_ptr<const Drawing>(new Drawing(std::move(svg)));
}

const Measures& Drawing::measures() const {
  if (measures_) return *measures_;

  measures_.emplace();  // stays empty if the drawing is invalid
  known_ = MeasureFile::find(svg_);
  if (known_) {
    measures_ = {known_->box, known_->area, {}};
  } else {
    measures_ = Measures::of(svg_);
    coverage_ = Coverage(measures_->sketch);
  }
  return *measures_;
}

bool Drawing::covers(Point point) const {
  const Rect& box = this->box();
  if (!box.contains(point)) return false;
  if (coverage_.empty()) coverage_ = Coverage(sketch());
  return coverage_.at((point.x - box.x) / box.width, (point.y - box.y) / box.height);
}

// Returns the wanted scale, or a lower one if rendering would take too much memory or time.
double Drawing::possibleScale(double wanted) const {
  const auto& [box, area, sketch, sketchTime] = measures();
  const double maxPixels = std::clamp(Rasters::room(), 1e3, maxArea);
  const double largestInMemory = std::sqrt(maxPixels / (area.width * area.height));

  // Assume that the time is proportional to the number of pixels.
  constexpr double longest = 10'000;  // milliseconds
  const double sketchScale = Measures::sketchSide / std::max(box.width, box.height);
  const double largestInTime = sketchScale * std::sqrt(longest / std::max(sketchTime, 1e-3));
  return std::min(
      {wanted, maxSide / area.width, maxSide / area.height, largestInMemory, largestInTime});
}

const Raster* Drawing::raster(double wantedScale, double frameBudget) const {
  if (svg_.empty() || area().empty() || !(wantedScale > 0)) return nullptr;

  // Replace a coarse raster once there is enough memory for a much sharper one.
  constexpr double muchSharper = 1.5;
  const double scale = possibleScale(wantedScale);
  const Raster* known = rasters_.find(wantedScale);
  if (known && scale < muchSharper * known->scale) return known;

  const Plan plan = planFor(wantedScale, scale);
  const bool isPending = std::ranges::count(pendingScales_, wantedScale) > 0;
  // Complicated drawings are slow even at a small size, so assume at least the time that the sketch
  // took.
  const double time = std::max(plan.width * plan.height / pixelsPerMillisecond, measures().time);
  const bool fitsIntoFrame = std::isinf(frameBudget) || (!isPending && time < frameBudget);
  if (fitsIntoFrame) return drawNow(plan);

  const Raster* meanwhile = standIn(wantedScale);
  if (!meanwhile) return drawNow(plan);
  if (!isPending) drawInBackground(plan);
  return meanwhile;
}

// Aligns a raster with whole pixels, so that sharp lines stay sharp.
Drawing::Plan Drawing::planFor(double wantedScale, double scale) const {
  // Leave a border of one empty pixel, so that the edges are smooth when the drawing is rotated.
  const Rect& drawn = area();
  const double left = std::floor(drawn.x * scale) - 1, top = std::floor(drawn.y * scale) - 1;
  const int width = int(std::ceil(drawn.right() * scale) - left) + 1;
  const int height = int(std::ceil(drawn.bottom() * scale) - top) + 1;

  const Rect shown{left / scale, top / scale, width / scale, height / scale};
  return {.raster = {.wantedScale = wantedScale, .scale = scale, .area = shown},
          .width = width,
          .height = height};
}

const Raster* Drawing::drawNow(const Plan& plan) const {
  try {
    return keep(plan.raster, SvgLibrary::draw(svg_, plan.raster.area, plan.width, plan.height));
  } catch (const std::runtime_error& error) {  // some gradients can only be drawn at small sizes
    noteFlaw(error.what());
    pendingScales_.push_back(plan.raster.wantedScale);  // don't try this scale again
    return standIn(plan.raster.wantedScale);
  }
}

void Drawing::drawInBackground(const Plan& plan) const {
  const double pixels = double(plan.width) * plan.height;
  Rasters::pendingPixels += pixels;
  pendingScales_.push_back(plan.raster.wantedScale);

  const auto draw = [svg = svg_, area = plan.raster.area, width = plan.width,
                     height = plan.height] { return SvgLibrary::draw(svg, area, width, height); };
  const auto show = [raster = plan.raster, pixels,
                     self = weak_from_this()](RawPicture picture) mutable {
    Rasters::pendingPixels -= pixels;
    const bool hasFailed = picture.width == 0;
    const auto drawing = self.lock();
    if (hasFailed || !drawing) return;

    // Another call may have drawn this scale in the meantime.
    const bool isStillPending = std::erase(drawing->pendingScales_, raster.wantedScale) > 0;
    if (!isStillPending) return;
    raster.isNew = true;
    drawing->keep(raster, std::move(picture))->pixels->changed();  // makes the stage redraw
  };
  Background::run(nullptr, draw, show);
}

const Raster* Drawing::standIn(double scale, const Raster* other) const {
  const auto isReady = [=](const Raster& raster) {
    if (!other) return true;
    if (&raster == other) return false;
    // Accept a sketch, or a raster that has already been uploaded, because uploading a large raster
    // could take too long.
    const bool isSketch = raster.wantedScale == 0;
    return isSketch || TextureCache::shared().holds(*raster.pixels);
  };
  if (const Raster* nearest = rasters_.nearest(scale, isReady)) return nearest;

  RawPicture picture = sketch();
  if (picture.width == 0) return other;
  const double sketchScale = picture.width / box().width;
  return keep({.wantedScale = 0, .scale = sketchScale, .area = box()}, std::move(picture));
}

// Adds a finished raster to those that can be shown.
const Raster* Drawing::keep(Raster raster, RawPicture picture) const {
  // A tiny sketch is enough if the raster can be rendered again quickly.
  const bool isSketch = raster.wantedScale == 0;
  const bool isQuick = picture.data.size() < 4 * pixelsPerMillisecond;
  if (!isSketch && isQuick) {
    RawPicture& sketch = measures_->sketch;
    while (std::max(sketch.width, sketch.height) > 32) sketch = sketch.half();
  }
  std::erase(pendingScales_, raster.wantedScale);
  raster.pixels = make<Pixels>(std::move(picture));
  return rasters_.add(std::move(raster));
}
