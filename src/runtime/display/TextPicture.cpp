#include "runtime/display/TextPicture.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {
constexpr double tileSize = 2048;  // pixels
}

TextPicture::TextPicture(const TextLayout& layout, const std::vector<Line>& lines,
                         const TextFormat& format, const std::optional<TextEffect>& effect,
                         double scale, const TextPicture* former)
    : layout_(layout), scale_(scale) {
  for (const Line& line : lines) {
    const TextLayout::Line& laid = layout.lines()[line.index];
    lines_.push_back({line, laid.shape, std::round((line.corner.y + laid.baseline) * scale)});
  }
  if (effect) {
    shadow_ = Shadow{.distance = effect->drop * scale,
                     .angle = 90,
                     .color = effect->color,
                     .alpha = effect->alpha,
                     .spread = effect->rim * format.rim() * scale,
                     .blur = effect->blur * scale};
    addTiles(0, lines_.size());
    return;
  }
  for (std::size_t line = 0; line < lines_.size(); ++line)
    if (!former || !takeTiles(line, *former)) addTiles(line, 1);
}

bool TextPicture::takeTiles(std::size_t line, const TextPicture& former) {
  if (former.shadow_ || former.scale_ != scale_) return false;
  const PlacedLine& now = lines_[line];
  const auto before = std::ranges::find_if(former.lines_, [&](const PlacedLine& each) {
    return each.shape == now.shape && each.corner.x == now.corner.x;
  });
  if (before == former.lines_.end()) return false;
  for (const Tile& tile : former.tiles_) {
    if (&former.lines_[tile.first] != &*before) continue;
    Tile& moved = tiles_.emplace_back(tile);
    moved.first = line;
    moved.area.y = (std::round(tile.area.y * scale_) + now.base - before->base) / scale_;
  }
  return true;
}

void TextPicture::addTiles(std::size_t first, std::size_t count) {
  const double scale = scale_;
  Rect ink;
  for (const Line& line : std::span(lines_).subspan(first, count)) {
    const Rect box = layout_.ink(line.index);
    ink = ink.united({line.corner.x + box.x, line.corner.y + box.y, box.width, box.height});
  }
  if (ink.empty()) return;
  const int margin = 1 + (shadow_ ? shadow_->reach() : 0);
  const double left = std::floor(ink.x * scale) - margin, top = std::floor(ink.y * scale) - margin;
  const double right = std::ceil(ink.right() * scale) + margin;
  const double bottom = std::ceil(ink.bottom() * scale) + margin;
  // What lies around a tile throws its shadow into it.
  const bool single = right - left <= tileSize && bottom - top <= tileSize;
  const double around = single ? 0 : margin;
  for (double y = top; y < bottom; y += tileSize) {
    for (double x = left; x < right; x += tileSize) {
      const double width = std::min(tileSize, right - x), height = std::min(tileSize, bottom - y);
      tiles_.push_back({{x / scale, y / scale, width / scale, height / scale},
                        {around, around, width, height},
                        {},
                        first,
                        count});
    }
  }
}

const Pixels& TextPicture::draw(Tile& tile) const {
  if (tile.pixels) return *tile.pixels;
  const Point corner{std::round(tile.area.x * scale_) - tile.part.x,
                     std::round(tile.area.y * scale_) - tile.part.y};
  tile.pixels = make<Pixels>(static_cast<int>(tile.part.width + 2 * tile.part.x),
                             static_cast<int>(tile.part.height + 2 * tile.part.y));
  for (const Line& line : std::span(lines_).subspan(tile.first, tile.count)) {
    const Point to{line.corner.x * scale_ - corner.x, line.corner.y * scale_ - corner.y};
    layout_.draw(line.index, *tile.pixels, to, scale_);
  }
  if (shadow_) tile.pixels = tile.pixels->withShadow(*shadow_);
  return *tile.pixels;
}
