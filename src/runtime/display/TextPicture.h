#pragma once

#include <optional>
#include <vector>

#include "runtime/display/TextLayout.h"

// Lines of a text, drawn with their effect at one scale. A very large text consists of several
// tiles, which are drawn when they are first asked for. Without an effect each line has tiles of
// its own, so that a text that scrolls or grows keeps those of the lines that stay.
class TextPicture {
 public:
  struct Line {
    int index;     // in the layout
    Point corner;  // where its top left corner stands
  };
  struct Tile {
    Rect area;  // in the text's units
    Rect part;  // that shows there, in pixels of the picture
    Ref<Pixels> pixels;
    std::size_t first, count;  // of the lines on it
  };

  // The layout must outlive the picture. The effect is made for letters of this format. A former
  // picture needs its layout no more.
  TextPicture(const TextLayout& layout, const std::vector<Line>& lines, const TextFormat& format,
              const std::optional<TextEffect>& effect, double scale,
              const TextPicture* former = nullptr);

  std::vector<Tile>& tiles() { return tiles_; }
  const Pixels& draw(Tile& tile) const;
  double scale() const { return scale_; }

 private:
  struct PlacedLine : Line {
    std::uint64_t shape;
    double base;  // the row of pixels that its letters stand on
  };

  void addTiles(std::size_t first, std::size_t count);
  bool takeTiles(std::size_t line, const TextPicture& former);

  const TextLayout& layout_;
  std::vector<PlacedLine> lines_;
  std::optional<Shadow> shadow_;
  double scale_;
  std::vector<Tile> tiles_;
};
