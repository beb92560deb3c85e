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

// The positions at which a side begins, is cut into its three segments, and ends.
struct Borders {
  double begin, low, high, end;
};

// One of the three segments of a side.
struct Segment {
  double texel, texels;  // start and length in the raster, in pixels
  double place, length;  // start and length where it is shown, in units
};

// Returns the pixels of the raster at which a side is cut.
Borders cutRaster(const Side& side, const Extent& raster) {
  // Cut between two pixels, so that the strips at both ends are complete.
  const double endOfLowStrip = std::ceil(raster.toPixels(side.from + side.low));
  const double startOfHighStrip = std::floor(raster.toPixels(side.from + side.length - side.high));
  const double low = std::clamp(endOfLowStrip, 0.0, raster.end);
  const double high = std::clamp(startOfHighStrip, low, raster.end);
  return {0, low, high, raster.end};
}

// Moves both ends of a side to whole pixels of the screen, together with the strips next to them.
Borders aligned(const Borders& places, const Grid& grid) {
  const double lowMove = grid.distance(places.begin), highMove = grid.distance(places.end);
  return {places.begin + lowMove, places.low + lowMove, places.high + highMove,
          places.end + highMove};
}

// Returns where the cuts of a raster are shown, in units. If there is a grid, aligns the outer
// edges with it.
Borders placesOf(const Borders& texels, const Side& side, const Extent& raster,
                 const std::optional<Grid>& grid) {
  const auto shown = [&](double texel) { return side.shown(raster.toUnits(texel)); };
  const Borders places{shown(texels.begin), shown(texels.low), shown(texels.high),
                       shown(texels.end)};
  const bool stripsKeepTheirSize = side.strips() == 1;
  return grid && stripsKeepTheirSize ? aligned(places, *grid) : places;
}

// Returns how many pixels to leave out at both ends of the stretched segment. It begins and ends in
// the middle of a pixel, so that the strips don't bleed into it.
double insetOfMiddle(double length, double stretch) {
  if (stretch == 1) return 0;
  const double widestInset = length / 2 - 0.001;  // leaves a tiny part of a narrow segment
  return std::min(0.5, widestInset);
}

// Divides a side into its three segments. If there is a grid, aligns the outer edges with it.
std::array<Segment, 3> cut(const Side& side, const Extent& raster,
                           const std::optional<Grid>& grid) {
  const Borders texels = cutRaster(side, raster);
  const Borders places = placesOf(texels, side, raster, grid);
  const double middle = texels.high - texels.low;
  const double inset = insetOfMiddle(middle, side.stretch);

  const Segment lowStrip{
      .texel = 0, .texels = texels.low, .place = places.begin, .length = places.low - places.begin};
  const Segment stretched{.texel = texels.low + inset,
                          .texels = middle - 2 * inset,
                          .place = places.low,
                          .length = places.high - places.low};
  const Segment highStrip{.texel = texels.high,
                          .texels = texels.end - texels.high,
                          .place = places.high,
                          .length = places.end - places.high};
  return {lowStrip, stretched, highStrip};
}

// True if a raster has the same resolution as the screen. `toScreen` leads from units to pixels.
bool matchesScreen(const Raster& raster, const Matrix& toScreen) {
  constexpr double tolerance = 0.01;  // pixels, over the whole length of the raster
  const double longest = std::max(raster.pixels->width(), raster.pixels->height());
  const auto matches = [&](double pixelsPerUnit) {
    return std::fabs(pixelsPerUnit / raster.scale - 1) * longest < tolerance;
  };
  return toScreen.upright() && matches(toScreen.a) && matches(toScreen.d);
}

// Prepares a raster for being drawn. Returns false if the frame has no time left for this.
// Uploading a huge raster can take several frames.
bool prepare(const Raster& raster, const Painter& painter) {
  TextureCache& cache = TextureCache::shared();
  const bool isUploaded = cache.holds(*raster.pixels) && !raster.isUploading;
  if (isUploaded) return true;

  const bool isComplete = cache.prepare(*raster.pixels, raster.area, painter);
  raster.isUploading = !isComplete;
  return isComplete;
}

}  // namespace

Picture::Picture(std::shared_ptr<const Drawing> drawing, Role role, std::optional<Slice> slice)
    : drawing_(std::move(drawing)), role_(role), slice_(slice) {}

// Returns the factors by which a stretchable picture is resized: its own scale, multiplied by those
// of the ancestors that are resized together with it.
Point Picture::stretch() const {
  if (!slice_) return {1, 1};

  double across = scaleX(), down = scaleY();
  const Sprite* ancestor = parent();
  for (int level = 0; ancestor && level < slice_->levels; ++level) {
    across *= ancestor->scaleX();
    down *= ancestor->scaleY();
    ancestor = ancestor->parent();
  }
  return {std::fabs(across), std::fabs(down)};
}

void Picture::draw(Painter& painter) const {
  constexpr double shadow = 40;  // units by which a shadow may extend beyond the shape
  const Point stretch = this->stretch();
  const bool hasSize = stretch.x > 0 && stretch.y > 0;
  if (hasSize && painter.visible(contentBounds().grown(shadow)))
    drawWithoutChildren(painter, stretch);
  Sprite::draw(painter);
}

void Picture::drawWithoutChildren(Painter& painter, Point stretch) const {
  // The painter stretches the whole picture equally. Undo that, because drawSliced() stretches only
  // the middle of the picture and keeps the size of its edges.
  painter.push(Matrix::scaling(1 / stretch.x, 1 / stretch.y), {}, 1);
  if (const Raster* raster = rasterFor(painter, stretch)) {
    const bool isStretched = stretch != Point{1, 1};
    if (isStretched)
      drawSliced(painter, *raster, stretch);
    else
      painter.picture(*raster->pixels, raster->area);
  }
  painter.pop();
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
  // prepare() expects the whole picture in one place, so it can't prepare a stretched one.
  const bool isStretched = stretch != Point{1, 1};
  if (!raster || isStretched) return raster;

  const bool isReady = prepare(*raster, painter);
  return isReady ? raster : drawing_->standInFor(*raster, scale);
}

// Draws the nine parts of a stretched picture.
void Picture::drawSliced(Painter& painter, const Raster& raster, Point stretch) const {
  const Matrix& toScreen = painter.matrix();
  std::optional<Grid> columnGrid, rowGrid;
  if (matchesScreen(raster, toScreen)) {
    columnGrid = {toScreen.a, toScreen.tx};
    rowGrid = {toScreen.d, toScreen.ty};
  }

  const Pixels& pixels = *raster.pixels;
  const Extent width{raster.area.x, double(pixels.width()), raster.scale};
  const Extent height{raster.area.y, double(pixels.height()), raster.scale};
  const auto columns = cut(slice_->across(stretch.x), width, columnGrid);
  const auto rows = cut(slice_->down(stretch.y), height, rowGrid);
  for (const Segment& row : rows) {
    for (const Segment& column : columns)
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
