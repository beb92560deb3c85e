#include "runtime/art/Picture.h"

#include <array>
#include <cmath>

#include "runtime/core/Numbers.h"
#include "runtime/render/Painter.h"
#include "runtime/render/TextureCache.h"

namespace {

constexpr double largeArea = 800 * 480 / 2;  // half of the smallest screen, in square units

// One dimension of a raster.
struct Extent {
  double from;   // start in the drawing, in units
  double end;    // length in pixels
  double scale;  // pixels per unit

  double toPixels(double at) const { return (at - from) * scale; }
  double toUnits(double pixel) const { return from + pixel / scale; }
};

// The pixels of the screen in one dimension.
struct Grid {
  double pixelsPerUnit, origin;

  // Returns the distance from a place to the nearest whole pixel, in units.
  double distance(double place) const {
    const double device = place * pixelsPerUnit + origin;
    return (roundHalfUp(device) - device) / pixelsPerUnit;
  }
};

// A segment of a side, with its start and length in the raster (`texel`, `texels`) and in display
// units (`place`, `length`).
struct Piece {
  double texel, texels, place, length;
};

// Divides a side into its three segments. If there is a grid, aligns the outer edges with it.
std::array<Piece, 3> cut(const Side& side, const Extent& raster, const std::optional<Grid>& grid) {
  // Cut between two pixels, so that the strips at both ends are complete.
  const double end = raster.end;
  const double lowStrip = std::ceil(raster.toPixels(side.from + side.low));
  const double highStrip = std::floor(raster.toPixels(side.from + side.length - side.high));
  const double low = std::clamp(lowStrip, 0.0, end);
  const double high = std::clamp(highStrip, low, end);

  std::array<double, 4> places{0, low, high, end};
  for (double& place : places) place = side.shown(raster.toUnits(place));
  if (grid && side.strips() == 1) {
    const double left = grid->distance(places[0]), right = grid->distance(places[3]);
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

// Returns how much a stretchable picture is stretched by its own scale and that of its ancestors.
Point Picture::stretch() const {
  if (!slice_) return {1, 1};
  Point all{scaleX(), scaleY()};
  const Sprite* at = parent();
  for (int i = 0; at && i < slice_->levels; ++i, at = at->parent())
    all = {all.x * at->scaleX(), all.y * at->scaleY()};
  return {std::fabs(all.x), std::fabs(all.y)};
}

void Picture::draw(Painter& painter) const {
  constexpr double shadow = 40;  // units by which a shadow may extend beyond the shape
  const Point stretch = this->stretch();
  const bool hasSize = stretch.x > 0 && stretch.y > 0;
  if (hasSize && painter.visible(contentBounds().grown(shadow))) {
    // Undo the stretching, because drawSliced() applies it to the parts of the picture.
    painter.push(Matrix::scaling(1 / stretch.x, 1 / stretch.y), {}, 1);
    if (const Raster* raster = rasterFor(painter, stretch)) {
      if (stretch == Point{1, 1})
        painter.picture(*raster->pixels, raster->area);
      else
        drawSliced(painter, *raster, stretch);
    }
    painter.pop();
  }
  Sprite::draw(painter);
}

// Returns the resolution for the drawing, in pixels per unit.
double Picture::scaleFor(const Painter& painter) const {
  if (detail > 0) return detail;
  const double scale = painter.drawingScale();
  // Don't render a large picture again at every step of a zoom, because that takes too long.
  const Rect& box = drawing_->box();
  const bool isLarge = box.width * box.height > largeArea;
  return isLarge ? std::min(scale, painter.stageScale()) : scale;
}

// Returns the raster to show in this frame, or null if nothing is drawn.
const Raster* Picture::rasterFor(const Painter& painter, Point stretch) const {
  const double scale = scaleFor(painter);
  const Raster* raster = drawing_->raster(scale, painter.frameBudget());
  if (!raster) return nullptr;

  TextureCache& cache = TextureCache::shared();
  const bool isUploaded = !raster->isNew && cache.holds(*raster->pixels);
  if (isUploaded) return raster;

  // prepare() expects the whole picture in one place, so it can't prepare a stretched one.
  const bool isWhole = stretch == Point{1, 1};
  raster->isNew = isWhole && !cache.prepare(*raster->pixels, raster->area, painter);
  return raster->isNew ? drawing_->standIn(scale, raster) : raster;
}

void Picture::drawSliced(Painter& painter, const Raster& raster, Point stretch) const {
  const Pixels& pixels = *raster.pixels;
  const Matrix& m = painter.matrix();

  // Align the picture with the screen only if their pixels have the same size.
  const double longest = std::max(pixels.width(), pixels.height());
  const auto isExact = [&](double scale) {
    return std::fabs(scale / raster.scale - 1) * longest < 0.01;
  };
  std::optional<Grid> columnGrid, rowGrid;
  if (m.upright() && isExact(m.a) && isExact(m.d)) {
    columnGrid = {m.a, m.tx};
    rowGrid = {m.d, m.ty};
  }

  const Extent width{raster.area.x, double(pixels.width()), raster.scale};
  const Extent height{raster.area.y, double(pixels.height()), raster.scale};
  const auto columns = cut(slice_->across(stretch.x), width, columnGrid);
  const auto rows = cut(slice_->down(stretch.y), height, rowGrid);
  for (const Piece& row : rows) {
    for (const Piece& column : columns)
      painter.picture(pixels, {column.texel, row.texel, column.texels, row.texels},
                      {column.place, row.place, column.length, row.length});
  }
}

Rect Picture::contentBounds() const {
  const Rect& own = slice_ ? slice_->box : drawing_->box();
  return own.united(Sprite::contentBounds());
}

// True if the drawing itself covers this point, without the children in front of it.
bool Picture::drawnAt(Point local) const {
  const Point stretch = this->stretch();
  if (stretch == Point{1, 1}) return drawing_->covers(local);

  const Side across = slice_->across(stretch.x), down = slice_->down(stretch.y);
  return drawing_->covers({across.drawn(local.x * stretch.x), down.drawn(local.y * stretch.y)});
}

bool Picture::covers(Point local) const { return drawnAt(local) || Sprite::covers(local); }

DisplayObject* Picture::pointerTarget(Point local) {
  if (DisplayObject* target = Sprite::pointerTarget(local)) return target;
  if (!drawnAt(local)) return nullptr;
  DisplayObject* target = role_ == Role::scenery ? parent() : this;
  return target->mouseEnabled ? target : nullptr;
}
