#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "runtime/display/Markup.h"
#include "runtime/render/Pixels.h"

// A text broken into lines. Its measures do not depend on the scale at which it is drawn. Places in
// the text are counted in bytes.
class TextLayout {
 public:
  struct Line {
    int start, end;    // without the line break
    double y, height;  // from the top of the text
    double pitch;      // to the next line
    double baseline;   // below y
    double width;
    TextAlign align;
  };

  // Lines are broken at the width, if there is one. The format is that of an empty text.
  TextLayout(const StyledText& text, const TextFormat& format, std::optional<double> wrapWidth);
  ~TextLayout();

  const std::vector<Line>& lines() const { return lines_; }  // never empty
  double width() const;
  double height() const { return lines_.back().y + lines_.back().height; }

  int lineAt(int place) const;
  // Whether a line is written from the right to the left, whatever else stands in it.
  bool runsLeft(int line) const;
  // How far a place lies from the left end of its line: the near edge of the letter that follows,
  // or the far one of that before it. They differ where the direction of writing changes.
  double position(int line, int place, bool behind = false) const;
  // The place between two characters that is next to this position.
  int placeAt(int line, double x) const;
  // The place of the character at this position.
  std::optional<int> characterAt(int line, double x) const;

  // What the letters of a line cover, from its top left corner.
  Rect ink(int line) const;
  // Draws a line with its top left corner at a point of the picture.
  void draw(int line, Pixels& to, Point corner, double scale) const;

 private:
  struct Shapes;
  void addParagraph(const StyledText& text, const TextFormat& format, int start, int end);

  std::unique_ptr<Shapes> shapes_;
  std::vector<Line> lines_;
};
