#pragma once

#include <algorithm>
#include <string>

#include "runtime/core/Geometry.h"

enum class TextAlign { left, center, right, justify };

struct TextFormat {
  std::string font = "Nunito";  // "Nunito" or "Lilita One"
  double size = 15;
  Color color = 0xFFFFFF;
  bool bold = false, italic = false, underline = false;
  TextAlign align = TextAlign::left;
  double leading = 2;  // units between two lines

  double lineHeight() const { return size + 1; }
  // Returns the distance from the top of a line to its baseline. Capital letters are centred in the
  // line.
  double baseline() const { return (lineHeight() + 0.71 * size) / 2; }
  // Returns the usual width of the rim around the letters.
  double rim() const { return font == "Lilita One" ? 1 + 0.055 * size : 0.5 + 0.04 * size; }
  bool operator==(const TextFormat&) const = default;
};

// A dark rim around the letters, which makes them stand out from the background.
struct TextEffect {
  double rim = 1;   // relative width, where 1 is the usual width for the font
  double drop = 0;  // distance below the letters, in units
  double blur = 0;  // softness of the edge, in units
  Color color = 0;
  double alpha = 1;
  bool operator==(const TextEffect&) const = default;

  // The usual look of captions. A blur of 5 gives a crisp edge, and higher values a softer one.
  static TextEffect shadow(double blur = 5, Color color = 0, double alpha = 1) {
    return {1, 0.6, std::max(0.0, blur - 5), color, 0.72 * alpha};
  }
  // An outline for text in front of a moving picture. A higher blur makes it wider.
  static TextEffect outline(double blur = 1.25, Color color = 0, double alpha = 1) {
    return {blur / 1.25, 0, 0, color, alpha};
  }
};
