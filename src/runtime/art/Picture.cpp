#include "runtime/art/Picture.h"

#include <array>
#include <cmath>

#include "runtime/core/Numbers.h"
#include "runtime/render/Painter.h"
#include "runtime/render/TextureCache.h"

namespace {

constexpr double largeArea = 800 * 480 / 2;  // half of the smallest screen, in square units

// A segment of a side, with its start and length in the raster (`texel`, `texels`) and in display
// units (`place`, `length`).
struct Piece {
  double texel, texels, place, length;
};

// Divides a side into its three segments. If `pixelsPerUnit` isn't 0, aligns the outer edges with
// the pixels of the screen.
std::array<Piece, 3> cut(const Side& side, double areaFrom, int length, double scale,
                         double pixelsPerUnit, double origin) {
  const auto texel = [&](double at) { return (at - areaFrom) * scale; };
  const double end = length;
  const double low = std::clamp(std::ceil(texel(side.from + side.low)), 0.0, end);
  const double high = std::clamp(std::floor(texel(side.from + side.length - side.high)), low, end);
  std::array<double, 4> places{0, low, high, end};
  for (double& place : places) place = side.shown(areaFrom + place / scale);
  if (pixelsPerUnit && side.strips() == 1) {
    const auto toPixel = [&](double place) {
      const double device = place * pixelsPerUnit + origin;
      return (roundHalfUp(device) - device) / pixelsPerUnit;
    };
    const double left = toPixel(places[0]), right = toPixel(places[3]);
    places = {places[0] + left, places[1] + left, places[2] + right, places[3] + right};
  }
  // Let the stretched segment begin and end in the middle of a pixel, so that the strips don't
  // bleed into it.
  const double inset = side.stretch == 1 ? 0 : std::min(0.5, (high - low) / 2 - 1e-3);
  return {{{0, low, places[0], places[1] - places[0]},
           {low + inset, high - low - 2 * inset, places[1], places[2] - places[1]},
           {high, end - high, places[2], places[3] - places[2]}}};
}

}  // namespace

Picture::Picture(std::shared_ptr<const Drawing> drawing, Role role, std::optional<Slice> slice)
    : drawing_(std::move(drawing)), role_(role), slice_(slice) {}

Point Picture::stretch() const {
  if (!slice_) return {1, 1};
  Point all{scaleX(), scaleY()};
  const Sprite* at = parent();
  for (int i = 0; at && i < slice_->levels; ++i, at = at->parent())
    all = {all.x * at->scaleX(), all.y * at->scaleY()};
  return {std::fabs(all.x), std::fabs(all.y)};
}

void Picture::draw(Painter& painter) const {
  const Point stretch = this->stretch();
  constexpr double shadow = 40;  // units by which a shadow may extend beyond the shape
  if (stretch.x > 0 && stretch.y > 0 && painter.visible(contentBounds().grown(shadow))) {
    painter.push(Matrix::scaling(1 / stretch.x, 1 / stretch.y), {}, 1);
    double scale = painter.drawingScale();
    // Don't render a large picture again at every step of a zoom, because that takes too long.
    const Rect& box = drawing_->box();
    if (box.width * box.height > largeArea) scale = std::min(scale, painter.stageScale());
    if (detail > 0) scale = detail;
    const Raster* raster = drawing_->raster(scale, painter.frameBudget());
    TextureCache& cache = TextureCache::shared();
    if (raster && (raster->isNew || !cache.holds(*raster->pixels))) {
      raster->isNew =
          stretch == Point{1, 1} && !cache.prepare(*raster->pixels, raster->area, painter);
      if (raster->isNew) raster = drawing_->standIn(scale, raster);
    }
    if (raster) {
      if (stretch == Point{1, 1})
        painter.picture(*raster->pixels, raster->area);
      else
        drawSliced(painter, *raster, stretch);
    }
    painter.pop();
  }
  Sprite::draw(painter);
}

void Picture::drawSliced(Painter& painter, const Raster& raster, Point stretch) const {
  const Pixels& pixels = *raster.pixels;
  const Matrix& m = painter.matrix();
  const double longest = std::max(pixels.width(), pixels.height());
  const auto isExact = [&](double scale) {
    return std::fabs(scale / raster.scale - 1) * longest < 0.01;
  };
  const bool exact = m.upright() && isExact(m.a) && isExact(m.d);
  const auto columns = cut(slice_->across(stretch.x), raster.area.x, pixels.width(), raster.scale,
                           exact ? m.a : 0, m.tx);
  const auto rows = cut(slice_->down(stretch.y), raster.area.y, pixels.height(), raster.scale,
                        exact ? m.d : 0, m.ty);
  for (const Piece& row : rows) {
    for (const Piece& column : columns)
      painter.picture(pixels, {column.texel, row.texel, column.texels, row.texels},
                      {column.place, row.place, column.length, row.length});
  }
}

Rect Picture::contentBounds() const {
  return (slice_ ? slice_->box : drawing_->box()).united(Sprite::contentBounds());
}

bool Picture::drawnAt(Point local) const {
  const Point s = stretch();
  if (s == Point{1, 1}) return drawing_->covers(local);
  return drawing_->covers(
      {slice_->across(s.x).drawn(local.x * s.x), slice_->down(s.y).drawn(local.y * s.y)});
}

bool Picture::covers(Point local) const { return drawnAt(local) || Sprite::covers(local); }

DisplayObject* Picture::pointerTarget(Point local) {
  if (DisplayObject* target = Sprite::pointerTarget(local)) return target;
  if (!drawnAt(local)) return nullptr;
  DisplayObject* target = role_ == Role::scenery ? parent() : this;
  return target->mouseEnabled ? target : nullptr;
}
