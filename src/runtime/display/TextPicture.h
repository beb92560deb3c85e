#pragma once

#include <optional>
#include <vector>

#include "runtime/display/TextLayout.h"

// Lines of text, rendered with their effect at one scale. Very large text is divided into tiles,
// which are rendered when they are first needed.
class TextPicture {
 public:
  struct Line {
    int index;  // index in the layout
    Point corner;
  };
  struct Tile {
    Rect area;                // where the tile is shown, in the text's units
    Rect part;                // the part of `pixels` that is shown
    Ref<Pixels> pixels = {};  // null until the tile is drawn
  };

  // The layout must outlive the picture. `format` determines the width of the rim.
  TextPicture(const TextLayout& layout, std::vector<Line> lines, const TextFormat& format,
              const std::optional<TextEffect>& effect, double scale);

  std::vector<Tile>& tiles() { return tiles_; }
  // Returns the pixels of a tile, and draws them if necessary.
  const Pixels& pixelsOf(Tile& tile) const;
  double scale() const { return scale_; }

 private:
  Rect inkArea() const;
  void makeTiles();
  Ref<Pixels> draw(const Tile& tile) const;

  const TextLayout& layout_;
  std::vector<Line> lines_;
  std::optional<Shadow> shadow_;
  double scale_;
  std::vector<Tile> tiles_;
};
