#include "runtime/display/TextPicture.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double tileSize = 2048;  // pixels

Shadow shadowFor(const TextEffect& effect, const TextFormat& format, double scale) {
  return {.distance = effect.drop * scale,
          .angle = 90,
          .color = effect.color,
          .alpha = effect.alpha,
          .spread = effect.rim * format.rim() * scale,
          .blur = effect.blur * scale};
}

}  // namespace

TextPicture::TextPicture(const TextLayout& layout, std::vector<Line> lines,
                         const TextFormat& format, const std::optional<TextEffect>& effect,
                         double scale)
    : layout_(layout), lines_(std::move(lines)), scale_(scale) {
  if (effect) shadow_ = shadowFor(*effect, format, scale);
  makeTiles();
}

// Returns the area that the letters cover, in the text's units.
Rect TextPicture::inkArea() const {
  Rect area;
  for (const Line& line : lines_) {
    const Rect box = layout_.ink(line.index);
    area = area.united({line.corner.x + box.x, line.corner.y + box.y, box.width, box.height});
  }
  return area;
}

// Divides the area that the letters and their shadow cover into tiles.
void TextPicture::makeTiles() {
  const Rect ink = inkArea();
  if (ink.empty()) return;

  const int margin = 1 + (shadow_ ? shadow_->reach() : 0);
  const Rect all = pixelsAround(ink, scale_, margin);

  // A single tile already includes the margin. Each of several tiles needs a margin of its own,
  // because letters next to it can cast a shadow on it.
  const bool single = all.width <= tileSize && all.height <= tileSize;
  const double tileMargin = single ? 0 : margin;
  for (double y = all.y; y < all.bottom(); y += tileSize) {
    for (double x = all.x; x < all.right(); x += tileSize) {
      const double width = std::min(tileSize, all.right() - x);
      const double height = std::min(tileSize, all.bottom() - y);
      const Rect area{x / scale_, y / scale_, width / scale_, height / scale_};
      tiles_.push_back({.area = area, .part = {tileMargin, tileMargin, width, height}});
    }
  }
}

const Pixels& TextPicture::pixelsOf(Tile& tile) const {
  if (!tile.pixels) tile.pixels = draw(tile);
  return *tile.pixels;
}

Ref<Pixels> TextPicture::draw(const Tile& tile) const {
  // The pixels have a margin around the part that is shown.
  const double margin = tile.part.x;
  const Point corner{std::round(tile.area.x * scale_) - margin,
                     std::round(tile.area.y * scale_) - margin};
  const auto pixels = make<Pixels>(static_cast<int>(tile.part.width + 2 * margin),
                                   static_cast<int>(tile.part.height + 2 * margin));
  for (const Line& line : lines_) {
    const Point to{line.corner.x * scale_ - corner.x, line.corner.y * scale_ - corner.y};
    layout_.draw(line.index, *pixels, to, scale_);
  }
  return shadow_ ? pixels->withShadow(*shadow_) : pixels;
}
