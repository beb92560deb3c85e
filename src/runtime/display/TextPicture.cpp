#include "runtime/display/TextPicture.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double tileSize = 2048;  // pixels
}

TextPicture::TextPicture(const TextLayout& layout, std::vector<Line> lines,
                         const TextFormat& format, const std::optional<TextEffect>& effect,
                         double scale)
    : layout_(layout), lines_(std::move(lines)), scale_(scale) {
  if (effect)
    shadow_ = Shadow{.distance = effect->drop * scale,
                     .angle = 90,
                     .color = effect->color,
                     .alpha = effect->alpha,
                     .spread = effect->rim * format.rim() * scale,
                     .blur = effect->blur * scale};
  Rect ink;
  for (const Line& line : lines_) {
    const Rect box = layout_.ink(line.index);
    ink = ink.united({line.corner.x + box.x, line.corner.y + box.y, box.width, box.height});
  }
  if (ink.empty()) return;
  const int margin = 1 + (shadow_ ? shadow_->reach() : 0);
  const double left = std::floor(ink.x * scale) - margin, top = std::floor(ink.y * scale) - margin;
  const double right = std::ceil(ink.right() * scale) + margin;
  const double bottom = std::ceil(ink.bottom() * scale) + margin;
  // Each tile needs a margin, because letters next to it can cast a shadow on it.
  const bool single = right - left <= tileSize && bottom - top <= tileSize;
  const double around = single ? 0 : margin;
  for (double y = top; y < bottom; y += tileSize) {
    for (double x = left; x < right; x += tileSize) {
      const double width = std::min(tileSize, right - x), height = std::min(tileSize, bottom - y);
      tiles_.push_back({{x / scale, y / scale, width / scale, height / scale},
                        {around, around, width, height},
                        {}});
    }
  }
}

const Pixels& TextPicture::draw(Tile& tile) const {
  if (tile.pixels) return *tile.pixels;
  const Point corner{std::round(tile.area.x * scale_) - tile.part.x,
                     std::round(tile.area.y * scale_) - tile.part.y};
  tile.pixels = make<Pixels>(static_cast<int>(tile.part.width + 2 * tile.part.x),
                             static_cast<int>(tile.part.height + 2 * tile.part.y));
  for (const Line& line : lines_) {
    const Point to{line.corner.x * scale_ - corner.x, line.corner.y * scale_ - corner.y};
    layout_.draw(line.index, *tile.pixels, to, scale_);
  }
  if (shadow_) tile.pixels = tile.pixels->withShadow(*shadow_);
  return *tile.pixels;
}
