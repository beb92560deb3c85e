#pragma once

#include <optional>
#include <vector>

#include "runtime/display/TextLayout.h"

// Lines of a text, drawn with their effect at one scale. A very large text consists of several
// tiles, which are drawn when they are first asked for.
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
  };

  // The layout must outlive the picture. The effect is made for letters of this format.
  TextPicture(const TextLayout& layout, std::vector<Line> lines, const TextFormat& format,
              const std::optional<TextEffect>& effect, double scale);

  std::vector<Tile>& tiles() { return tiles_; }
  const Pixels& draw(Tile& tile) const;
  double scale() const { return scale_; }

 private:
  const TextLayout& layout_;
  std::vector<Line> lines_;
  std::optional<Shadow> shadow_;
  double scale_;
  std::vector<Tile> tiles_;
};
