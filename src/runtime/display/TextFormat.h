#pragma once

#include <algorithm>
#include <string>

#include "runtime/core/Geometry.h"

enum class TextAlign { left, center, right, justify };

struct TextFormat {
  std::string font = "Nunito";  // or "Lilita One"; any other name shows as Nunito
  double size = 15;
  Color color = 0xFFFFFF;
  bool bold = false, italic = false, underline = false;
  TextAlign align = TextAlign::left;
  double leading = 2;  // units between two lines

  double lineHeight() const { return size + 1; }
  // From the top of a line down to the foot of its letters. Capitals stand in the middle of a line.
  double baseline() const { return (lineHeight() + 0.71 * size) / 2; }
  // How wide a rim suits the letters.
  double rim() const { return font == "Lilita One" ? 1 + 0.055 * size : 0.5 + 0.04 * size; }
  bool operator==(const TextFormat&) const = default;
};

// A dark rim around the letters that lifts a text off its background.
struct TextEffect {
  double rim = 1;   // its width, 1 being right for the font and its size
  double drop = 0;  // how far it lies below the letters, in the text's units
  double blur = 0;  // how soft its edge is, in the same
  Color color = 0;
  double alpha = 1;
  bool operator==(const TextEffect&) const = default;

  // The usual look of a caption. Some of the background shines through, so that the rim goes with
  // it. A blur of 5 gives a crisp edge, more a softer one.
  static TextEffect shadow(double blur = 5, Color color = 0, double alpha = 1) {
    return {1, 0.6, std::max(0.0, blur - 5), color, 0.72 * alpha};
  }
  // For texts that stand on a moving picture. The blur is about the width of the rim.
  static TextEffect outline(double blur = 1.25, Color color = 0, double alpha = 1) {
    return {blur / 1.25, 0, 0, color, alpha};
  }
};
