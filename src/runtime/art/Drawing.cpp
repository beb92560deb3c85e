#include "runtime/art/Drawing.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <fontconfig/fontconfig.h>
#include <librsvg/rsvg.h>
#include <memory>
#include <optional>
#include <stdexcept>
#include <unordered_map>
#include <utility>

#include "runtime/core/Background.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/render/TextureCache.h"
#include "runtime/storage/Files.h"

namespace {

constexpr double sketchSize = 128;  // pixels along the longer side
constexpr double maxSide = 4096, maxArea = 24e6;

// Together they may take this much; beyond it, those that were not shown lately are forgotten.
constexpr std::size_t budget = 38 << 20;
constexpr double lately = 1000;
// What is on the screen can't be forgotten. The nearer it comes to this, the coarser is what comes
// next, so that it is never reached.
constexpr double limit = 256 << 20;

constexpr double pixelsPerMillisecond = 15000;  // how fast the library draws, roughly

// Milliseconds that this thread has worked, however busy the machine is.
double worked() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return 1e3 * double(time.tv_sec) + 1e-6 * double(time.tv_nsec);
}

struct Rasters {
  std::list<Drawing::Raster> list;  // the last used first
  std::size_t bytes = 0;
  double underWay = 0;         // bytes of those that are drawn beside the loop
  double now = 0, before = 0;  // the last two times at which something was drawn

  const Drawing::Raster* use(std::list<Drawing::Raster>::iterator raster) {
    raster->used = now;
    list.splice(list.begin(), list, raster);
    return &*raster;
  }
};

Rasters& rasters() {
  static auto* all = new Rasters;  // drawings may outlive static objects
  return *all;
}

std::size_t bytes(const Pixels& pixels) {
  return std::size_t{4} * pixels.width() * pixels.height();
}

struct Release {
  void operator()(RsvgHandle* handle) const { g_object_unref(handle); }
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
  void operator()(cairo_t* context) const { cairo_destroy(context); }
  void operator()(GError* error) const { g_error_free(error); }
};
template <class T>
using Owned = std::unique_ptr<T, Release>;

[[noreturn]] void fail(GError* error) {
  const Owned<GError> owned(error);
  throw std::runtime_error(std::string("artwork: ") + (error ? error->message : "can't be drawn"));
}

Owned<RsvgHandle> open(const std::string& svg) {
  // Texts in drawings use the game's fonts, which are not those of the machine.
  [[maybe_unused]] static const bool fonts = FcConfigAppFontAddDir(
      nullptr, reinterpret_cast<const FcChar8*>(Files::resource("art/fonts").c_str()));
  GError* error = nullptr;
  // Without the address of a file, the library refuses to load anything that the text refers to.
  Owned<RsvgHandle> handle(
      rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error));
  if (!handle) fail(error);
  return handle;
}

RawPicture draw(std::string svg, const Rect& area, int width, int height) {
  const std::string box = decimal(area.x) + " " + decimal(area.y) + " " + decimal(area.width) +
                          " " + decimal(area.height);
  svg.insert(4, " preserveAspectRatio=\"none\" viewBox=\"" + box + "\"");
  const auto handle = open(svg);
  RawPicture picture{width, height, std::vector<std::uint32_t>(std::size_t(width) * height)};
  const Owned<cairo_surface_t> surface(
      cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(picture.data.data()),
                                          CAIRO_FORMAT_ARGB32, width, height, 4 * width));
  const Owned<cairo_t> context(cairo_create(surface.get()));
  const RsvgRectangle viewport{0, 0, double(width), double(height)};
  GError* error = nullptr;
  if (!rsvg_handle_render_document(handle.get(), context.get(), &viewport, &error)) fail(error);
  cairo_surface_flush(surface.get());
  return picture;
}

bool isDrawn(std::uint32_t pixel) { return pixel >> 24 >= 3; }

// A small picture of the area, and how much of it something fills.
struct Sketch {
  RawPicture picture;
  Rect extent{};
  double step;  // the width of a pixel

  Sketch(const std::string& svg, const Rect& area) {
    const double scale = sketchSize / std::max(area.width, area.height);
    const int width = std::max(1, int(std::ceil(area.width * scale)));
    const int height = std::max(1, int(std::ceil(area.height * scale)));
    picture = draw(svg, area, width, height);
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

std::string withoutFilters(std::string svg) {
  for (auto at = svg.find(" filter="); at != svg.npos; at = svg.find(" filter=", at))
    svg[at + 1] = 'x';  // no attribute that means anything
  return svg;
}

}  // namespace

std::shared_ptr<const Drawing> Drawing::shared(std::string svg) {
  static auto& all = *new std::unordered_map<std::string_view, std::weak_ptr<const Drawing>>;
  if (const auto known = all.find(svg); known != all.end()) return known->second.lock();
  const std::shared_ptr<const Drawing> drawing(new Drawing(std::move(svg)),
                                               [](const Drawing* last) {
                                                 all.erase(last->svg_);
                                                 delete last;
                                               });
  all.emplace(drawing->svg_, drawing);
  if (MeasureFile::making()) {
    drawing->measure();
    MeasureFile::add(drawing->svg_, drawing->box_, drawing->area_, drawing->sketch_);
  }
  return drawing;
}

std::shared_ptr<const Drawing> Drawing::single(std::string svg) {
  return std::shared_ptr<const Drawing>(new Drawing(std::move(svg)));
}

Drawing::~Drawing() {
  for (const auto& raster : rasters_) {
    rasters().bytes -= bytes(*raster->pixels);
    rasters().list.erase(raster);
  }
}

void Drawing::measure() const {
  if (measured_) return;
  measured_ = true;
  if ((known_ = MeasureFile::find(svg_))) {
    box_ = known_->box;
    area_ = known_->area;
    return;
  }
  const std::string shape = withoutFilters(svg_);
  const auto handle = open(shape);
  const RsvgRectangle viewport{0, 0, 1, 1};
  RsvgRectangle ink{};
  GError* error = nullptr;
  if (!rsvg_handle_get_geometry_for_layer(handle.get(), nullptr, &viewport, &ink, nullptr, &error))
    fail(error);
  constexpr double farthest = 1e6;
  const Rect box{ink.x, ink.y, ink.width, ink.height};
  if (!(std::max(std::fabs(box.x), std::fabs(box.y)) < farthest &&
        std::max(box.width, box.height) < farthest))
    throw std::runtime_error("artwork: a drawing has no end");
  if (box.empty()) return;
  box_ = box;

  // The library's box is exact for plain shapes, but too large for turned and clipped ones.
  const double began = worked();
  Sketch sketch(shape, box_);
  sketchTime_ = worked() - began;
  if (!sketch.extent.empty()) {
    const double tolerance = 1.5 * sketch.step;
    const auto tight = [&](double exact, double seen) {
      return std::fabs(exact - seen) <= tolerance ? exact : seen;
    };
    const double left = tight(box.x, sketch.extent.x), top = tight(box.y, sketch.extent.y);
    const Rect tighter{left, top, tight(box.right(), sketch.extent.right()) - left,
                       tight(box.bottom(), sketch.extent.bottom()) - top};
    if (tighter != box) sketch = Sketch(shape, box_ = tighter);
  }
  sketch_ = std::move(sketch.picture);
  map_ = Map(sketch_);

  area_ = box_;
  if (shape == svg_) return;
  const Sketch shadows(svg_, box_.grown(std::max(30.0, 0.25 * std::max(box_.width, box_.height))));
  area_ = box_.united(shadows.extent.grown(shadows.step));
}

const Rect& Drawing::box() const {
  measure();
  return box_;
}

const Rect& Drawing::area() const {
  measure();
  return area_;
}

RawPicture Drawing::sketch() const { return known_ ? known_->sketch() : sketch_; }

Drawing::Map::Map(const RawPicture& sketch) : width(sketch.width), height(sketch.height) {
  for (const std::uint32_t pixel : sketch.data) drawn.push_back(isDrawn(pixel));
}

bool Drawing::Map::covers(double right, double down) const {
  if (drawn.empty()) return false;
  const int x = std::min(int(right * width), width - 1);
  const int y = std::min(int(down * height), height - 1);
  return drawn[std::size_t(y) * width + x];
}

bool Drawing::covers(Point point) const {
  if (!box().contains(point)) return false;
  if (map_.drawn.empty()) map_ = Map(sketch());
  return map_.covers((point.x - box_.x) / box_.width, (point.y - box_.y) / box_.height);
}

const Drawing::Raster* Drawing::raster(double wantedScale, double patience) const {
  measure();
  if (svg_.empty() || area_.empty() || !(wantedScale > 0)) return nullptr;
  Rasters& all = rasters();
  if (Loop::now() != all.now) all.before = std::exchange(all.now, Loop::now());
  std::optional<std::list<Raster>::iterator> known;
  for (const auto& raster : rasters_)
    if (raster->wantedScale == wantedScale && (!known || raster->scale > (*known)->scale))
      known = raster;
  const double room =  // half of the rest
      std::clamp((limit - double(all.bytes) - all.underWay) / 8, 1e3, maxArea);
  const double scale = std::min({wantedScale, maxSide / area_.width, maxSide / area_.height,
                                 std::sqrt(room / (area_.width * area_.height))});
  // What came out coarse is drawn again once there is room.
  constexpr double muchSharper = 1.5;
  if (known && scale < muchSharper * (*known)->scale) return all.use(*known);
  // Whole pixels from the origin, so that lines which are sharp there are sharp in the raster, and
  // an empty one around them for soft edges when it is turned.
  const double left = std::floor(area_.x * scale) - 1, top = std::floor(area_.y * scale) - 1;
  const int width = int(std::ceil(area_.right() * scale) - left) + 1;
  const int height = int(std::ceil(area_.bottom() * scale) - top) + 1;
  const Rect area{left / scale, top / scale, width / scale, height / scale};
  Raster wanted{this, wantedScale, nullptr, area, scale, 0};

  const bool underWay = std::ranges::count(scalesUnderWay_, wantedScale) > 0;
  // However small it is, a complicated one takes no less than its sketch did.
  const double time = std::max(width * height / pixelsPerMillisecond, sketchTime_);
  const bool waits = std::isinf(patience) || (!underWay && time < patience);
  const Raster* meanwhile = waits ? nullptr : standIn(wantedScale);
  if (!meanwhile) return keep(wanted, draw(svg_, area, width, height));
  if (underWay) return meanwhile;
  scalesUnderWay_.push_back(wantedScale);
  wanted.isNew = true;
  const double size = 4.0 * width * height;
  all.underWay += size;
  Background::run(
      nullptr, [=, svg = svg_] { return draw(svg, area, width, height); },
      [wanted, size, self = weak_from_this()](RawPicture picture) {
        rasters().underWay -= size;
        const auto drawing = self.lock();
        if (drawing && picture.width && std::erase(drawing->scalesUnderWay_, wanted.wantedScale))
          drawing->keep(wanted, std::move(picture))->pixels->changed();  // the stage draws anew
      });
  return meanwhile;
}

const Drawing::Raster* Drawing::standIn(double scale, const Raster* other) const {
  // Another large one that isn't in the graphics memory either would take as long.
  const auto ready = [=](auto raster) {
    return !other || (&*raster != other &&
                      (raster->wantedScale == 0 || TextureCache::shared().holds(*raster->pixels)));
  };
  if (std::ranges::none_of(rasters_, ready)) {
    RawPicture picture = sketch();
    if (!picture.width) return other;
    return keep({this, 0, nullptr, box_, picture.width / box_.width, 0}, std::move(picture));
  }
  const auto distance = [=](auto raster) {
    return ready(raster) ? std::fabs(std::log(raster->scale / scale)) : HUGE_VAL;
  };
  return rasters().use(std::ranges::min(rasters_, {}, distance));
}

const Drawing::Raster* Drawing::keep(Raster raster, RawPicture picture) const {
  Rasters& all = rasters();
  std::list<Raster>& list = all.list;
  // For the time when the raster was forgotten, a tiny sketch does for what is quickly drawn again.
  if (raster.wantedScale > 0 && picture.data.size() < 4 * pixelsPerMillisecond)
    while (std::max(sketch_.width, sketch_.height) > 32) sketch_ = sketch_.half();
  std::erase(scalesUnderWay_, raster.wantedScale);
  raster.pixels = make<Pixels>(std::move(picture));
  raster.used = all.now;
  list.push_front(std::move(raster));
  rasters_.push_back(list.begin());
  all.bytes += bytes(*list.front().pixels);
  // A screen that stands still is not drawn, and yet what it shows is needed.
  while (all.bytes > budget && list.back().used < std::min(all.before, all.now - lately)) {
    const auto last = std::prev(list.end());
    all.bytes -= bytes(*last->pixels);
    std::erase(last->owner->rasters_, last);
    list.erase(last);
  }
  return &list.front();
}
