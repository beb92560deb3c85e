#include "runtime/art/Drawing.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "runtime/art/SvgLibrary.h"
#include "runtime/core/Background.h"
#include "runtime/core/Flaws.h"
#include "runtime/render/TextureCache.h"

// Maximum size of a raster in pixels, which even low-end graphics cards support.
constexpr double maxSide = 4090, maxArea = 24e6;
constexpr double pixelsPerMillisecond = 15000;  // approximate speed of librsvg

std::shared_ptr<const Drawing> Drawing::shared(std::string svg) {
  static auto& all = *new std::unordered_map<std::string_view, std::weak_ptr<const Drawing>>;
  if (const auto known = all.find(svg); known != all.end()) return known->second.lock();
  const std::shared_ptr<const Drawing> drawing(new Drawing(std::move(svg)),
                                               [](const Drawing* last) {
                                                 all.erase(last->svg_);
                                                 delete last;
                                               });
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
  if ((known_ = MeasureFile::find(svg_))) {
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
  constexpr double longest = 10'000;  // milliseconds
  const auto& [box, area, sketch, sketchTime] = measures();
  const double sketchScale = Measures::sketchSide / std::max(box.width, box.height);
  const double pixels = std::clamp(Rasters::room(), 1e3, maxArea);
  return std::min({wanted, maxSide / area.width, maxSide / area.height,
                   std::sqrt(pixels / (area.width * area.height)),
                   sketchScale * std::sqrt(longest / std::max(sketchTime, 1e-3))});
}

const Raster* Drawing::raster(double wantedScale, double frameBudget) const {
  const Rect& drawn = area();
  if (svg_.empty() || drawn.empty() || !(wantedScale > 0)) return nullptr;
  const double scale = possibleScale(wantedScale);
  // Replace a coarse raster once there is enough memory for a much sharper one.
  constexpr double muchSharper = 1.5;
  const Raster* known = rasters_.find(wantedScale);
  if (known && scale < muchSharper * known->scale) return known;

  // Align the raster with whole pixels, so that sharp lines stay sharp. Leave a border of one empty
  // pixel, so that the edges are smooth when the drawing is rotated.
  const double left = std::floor(drawn.x * scale) - 1, top = std::floor(drawn.y * scale) - 1;
  const int width = int(std::ceil(drawn.right() * scale) - left) + 1;
  const int height = int(std::ceil(drawn.bottom() * scale) - top) + 1;
  const Raster wanted{
      wantedScale, scale, {left / scale, top / scale, width / scale, height / scale}};

  const bool pending = std::ranges::count(pendingScales_, wantedScale) > 0;
  // Complicated drawings are slow even at a small size, so assume at least the time that the sketch
  // took.
  const double time = std::max(width * height / pixelsPerMillisecond, measures().time);
  const bool waits = std::isinf(frameBudget) || (!pending && time < frameBudget);
  const Raster* meanwhile = waits ? nullptr : standIn(wantedScale);
  if (meanwhile) {
    if (!pending) drawInBackground(wanted, width, height);
    return meanwhile;
  }
  try {
    return keep(wanted, SvgLibrary::draw(svg_, wanted.area, width, height));
  } catch (const std::runtime_error& error) {  // some gradients can only be drawn at small sizes
    noteFlaw(error.what());
    pendingScales_.push_back(wantedScale);  // don't try this scale again
    return standIn(wantedScale);
  }
}

void Drawing::drawInBackground(Raster raster, int width, int height) const {
  const double pixels = double(width) * height;
  Rasters::pendingPixels += pixels;
  pendingScales_.push_back(raster.wantedScale);
  raster.isNew = true;
  Background::run(
      nullptr,
      [=, svg = svg_, area = raster.area] { return SvgLibrary::draw(svg, area, width, height); },
      [raster, pixels, self = weak_from_this()](RawPicture picture) {
        Rasters::pendingPixels -= pixels;
        const auto drawing = self.lock();
        if (drawing && picture.width && std::erase(drawing->pendingScales_, raster.wantedScale))
          drawing->keep(raster, std::move(picture))->pixels->changed();  // makes the stage redraw
      });
}

const Raster* Drawing::standIn(double scale, const Raster* other) const {
  // Accept a sketch, or a raster that has already been uploaded, because uploading a large raster
  // could take too long.
  const auto ready = [=](const Raster& raster) {
    return !other || (&raster != other &&
                      (raster.wantedScale == 0 || TextureCache::shared().holds(*raster.pixels)));
  };
  if (const Raster* nearest = rasters_.nearest(scale, ready)) return nearest;
  RawPicture picture = sketch();
  if (!picture.width) return other;
  return keep({0, picture.width / box().width, box()}, std::move(picture));
}

const Raster* Drawing::keep(Raster raster, RawPicture picture) const {
  // A tiny sketch is enough if the raster can be rendered again quickly.
  RawPicture& sketch = measures_->sketch;
  if (raster.wantedScale > 0 && picture.data.size() < 4 * pixelsPerMillisecond)
    while (std::max(sketch.width, sketch.height) > 32) sketch = sketch.half();
  std::erase(pendingScales_, raster.wantedScale);
  raster.pixels = make<Pixels>(std::move(picture));
  return rasters_.add(std::move(raster));
}
