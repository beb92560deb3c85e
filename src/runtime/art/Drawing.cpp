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

// The following functions return the largest scale at which a drawing can be rendered. Memory and
// time grow with the number of pixels, and so with the square of the scale.

double largestInTexture(const Rect& area) {
  return std::min(maxSide / area.width, maxSide / area.height);
}

double largestInMemory(const Rect& area) {
  constexpr double minPixels = 1000;  // available even if the memory is used up
  const double maxPixels = std::clamp(Rasters::room(), minPixels, maxArea);
  return std::sqrt(maxPixels / (area.width * area.height));
}

double largestInTime(const Measures& measures) {
  constexpr double longest = 10'000;  // milliseconds
  constexpr double shortest = 0.001;  // milliseconds, used if the time of the sketch is unknown
  const double sketchScale =
      Measures::sketchSide / std::max(measures.box.width, measures.box.height);
  const double timesLonger = longest / std::max(measures.time, shortest);
  return sketchScale * std::sqrt(timesLonger);
}

}  // namespace

// A raster that is yet to be rendered, and its size in pixels.
struct Drawing::Plan {
  Raster raster;
  int width, height;
};

std::shared_ptr<const Drawing> Drawing::shared(std::string svg) {
  // All shared drawings that exist, by their text. Never destroyed, because drawings may outlive
  // static objects.
  static auto& all = *new std::unordered_map<std::string_view, std::weak_ptr<const Drawing>>;
  if (const auto known = all.find(svg); known != all.end()) return known->second.lock();

  const auto forget = [](const Drawing* drawing) {
    // Remove the entry first, because its key is the text of the drawing.
    all.erase(drawing->svg_);
    delete drawing;
  };
  const std::shared_ptr<const Drawing> drawing(new Drawing(std::move(svg)), forget);
  all.emplace(drawing->svg_, drawing);

  if (MeasureFile::isBeingMade())
    MeasureFile::add(drawing->svg_, drawing->box(), drawing->area(), drawing->sketch());
  return drawing;
}

std::shared_ptr<const Drawing> Drawing::single(std::string svg) {
  return std::shared_ptr<const Drawing>(new Drawing(std::move(svg)));
}

const Measures& Drawing::measures() const {
  if (!measures_) measure();
  return *measures_;
}

// Looks up the measurements from the build, or measures the drawing now if there are none.
void Drawing::measure() const {
  known_ = MeasureFile::find(svg_);
  if (known_) {
    measures_ = {known_->box, known_->area, {}};
    return;
  }

  // If measuring throws, leave the drawing empty instead of measuring it again and again.
  measures_ = Measures{};
  measures_ = Measures::of(svg_);
  // Take the coverage from the full sketch, because shrinkSketch() may replace it with a tiny one.
  coverage_ = Coverage(measures_->sketch);
}

bool Drawing::covers(Point point) const {
  const Rect& box = this->box();
  if (!box.contains(point)) return false;
  if (coverage_.empty()) coverage_ = Coverage(sketch());
  return coverage_.at((point.x - box.x) / box.width, (point.y - box.y) / box.height);
}

// Returns the wanted scale, or a lower one if rendering would take too much memory or time.
double Drawing::possibleScale(double wanted) const {
  const Measures& measures = this->measures();
  return std::min({wanted, largestInTexture(measures.area), largestInMemory(measures.area),
                   largestInTime(measures)});
}

const Raster* Drawing::raster(double wantedScale, double frameBudget) const {
  const bool isDrawn = !svg_.empty() && !area().empty() && wantedScale > 0;
  if (!isDrawn) return nullptr;

  const double possibleScale = this->possibleScale(wantedScale);
  if (const Raster* existing = rasters_.find(wantedScale)) {
    // The existing raster is coarser than wanted if there was too little memory. Replace it once a
    // much sharper one is possible.
    constexpr double muchSharper = 1.5;
    const bool isSharpEnough = possibleScale < muchSharper * existing->scale;
    if (isSharpEnough) return existing;
  }
  return render(planFor(wantedScale, possibleScale), frameBudget);
}

// Returns a new raster, or the nearest existing one while the new one is rendered in the
// background.
const Raster* Drawing::render(const Plan& plan, double frameBudget) const {
  const double wantedScale = plan.raster.wantedScale;
  const bool hasTimeLimit = std::isfinite(frameBudget);
  if (hasTimeLimit && wasAttempted(wantedScale)) return nearest(wantedScale);

  const bool isInTime = expectedTime(plan) < frameBudget;
  if (isInTime) return drawNow(plan);

  drawInBackground(plan);
  return nearest(wantedScale);
}

// Returns about how many milliseconds it takes to render a raster.
double Drawing::expectedTime(const Plan& plan) const {
  const double timeForPixels = plan.width * plan.height / pixelsPerMillisecond;
  // Complicated drawings are slow even at a small size. They take at least as long as the sketch.
  return std::max(timeForPixels, measures().time);
}

bool Drawing::wasAttempted(double wantedScale) const {
  return std::ranges::count(attemptedScales_, wantedScale) > 0;
}

// Returns the size and position of a raster with `scale` pixels per unit, which can be less than
// the wanted scale. Aligns the raster with whole pixels, so that sharp lines stay sharp.
Drawing::Plan Drawing::planFor(double wantedScale, double scale) const {
  // Empty pixels around the drawing keep its edges smooth when it is rotated.
  constexpr int border = 1;
  const Rect pixels = pixelsAround(area(), scale, border);
  const int width = int(pixels.width), height = int(pixels.height);
  const Rect shown{pixels.x / scale, pixels.y / scale, width / scale, height / scale};
  return {.raster = {.wantedScale = wantedScale, .scale = scale, .area = shown},
          .width = width,
          .height = height};
}

const Raster* Drawing::drawNow(const Plan& plan) const {
  try {
    RawPicture picture = SvgLibrary::draw(svg_, plan.raster.area, plan.width, plan.height);
    return addFinished(plan.raster, std::move(picture));
  } catch (const std::runtime_error& error) {
    // Some gradients can only be drawn at small sizes, so show a smaller raster instead.
    noteFlaw(error.what());
    attemptedScales_.push_back(plan.raster.wantedScale);
    return nearest(plan.raster.wantedScale);
  }
}

void Drawing::drawInBackground(const Plan& plan) const {
  const double pixels = double(plan.width) * plan.height;
  Rasters::pendingPixels += pixels;
  attemptedScales_.push_back(plan.raster.wantedScale);

  const auto draw = [svg = svg_, plan] {
    return SvgLibrary::draw(svg, plan.raster.area, plan.width, plan.height);
  };
  const auto show = [self = weak_from_this(), plan, pixels](RawPicture picture) {
    Rasters::pendingPixels -= pixels;
    const auto drawing = self.lock();
    if (drawing) drawing->onDrawnInBackground(plan.raster, std::move(picture));
  };
  constexpr Object* noOwner = nullptr;  // always call show(), because it updates pendingPixels
  Background::run(noOwner, draw, show);
}

// Called with an empty picture if the drawing couldn't be rendered.
void Drawing::onDrawnInBackground(const Raster& raster, RawPicture picture) const {
  // Leave a failed scale in attemptedScales_, so that it isn't tried again.
  const bool hasFailed = picture.width == 0;
  if (hasFailed) return;

  // If another call has drawn this scale in the meantime, addFinished() has removed it from
  // attemptedScales_.
  const bool isAlreadyDrawn = !wasAttempted(raster.wantedScale);
  if (isAlreadyDrawn) return;

  const Raster* finished = addFinished(raster, std::move(picture));
  finished->pixels->changed();  // makes the stage redraw
}

// Adds a raster that has been rendered at its wanted scale.
const Raster* Drawing::addFinished(Raster raster, RawPicture picture) const {
  std::erase(attemptedScales_, raster.wantedScale);

  // If the raster is deleted, the sketch is shown until it has been rendered again. A tiny sketch
  // is enough for such a short time.
  constexpr double quick = 4;  // milliseconds
  const bool rendersQuickly = picture.data.size() < quick * pixelsPerMillisecond;
  if (rendersQuickly) shrinkSketch();

  raster.pixels = make<Pixels>(std::move(picture));
  return rasters_.add(std::move(raster));
}

// Replaces the sketch with a tiny one, to save memory.
void Drawing::shrinkSketch() const {
  constexpr int tinySide = 32;  // pixels
  RawPicture& sketch = measures_->sketch;
  while (std::max(sketch.width, sketch.height) > tinySide) sketch = sketch.half();
}

// Adds the sketch to the rasters, so that it can be shown like them.
const Raster* Drawing::addSketch() const {
  RawPicture picture = sketch();
  const double scale = picture.width / box().width;
  return rasters_.add({.wantedScale = Raster::sketch,
                       .scale = scale,
                       .area = box(),
                       .pixels = make<Pixels>(std::move(picture))});
}

// Returns the existing raster with the nearest scale, or the sketch if there is none.
const Raster* Drawing::nearest(double scale) const {
  const auto any = [](const Raster&) { return true; };
  const Raster* found = rasters_.nearest(scale, any);
  return found ? found : addSketch();
}

const Raster* Drawing::standInFor(const Raster& waiting, double scale) const {
  const auto isReady = [&](const Raster& raster) {
    if (&raster == &waiting) return false;
    // Accept a sketch, or a raster that has already been uploaded, because uploading a large raster
    // could take too long.
    const bool isSketch = raster.wantedScale == Raster::sketch;
    return isSketch || TextureCache::shared().holds(*raster.pixels);
  };
  const Raster* ready = rasters_.nearest(scale, isReady);
  return ready ? ready : addSketch();
}
