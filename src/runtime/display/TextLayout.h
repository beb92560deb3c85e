#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "runtime/display/Markup.h"
#include "runtime/render/Pixels.h"

// Text that is broken into lines. Its measurements don't depend on the scale at which it is drawn.
// Positions in the text are byte indices.
class TextLayout {
 public:
  struct Line {
    int start, end;    // without the line break
    double y, height;  // y is measured from the top of the text
    double pitch;      // distance to the next line
    double baseline;   // distance from y to the baseline
    double width;
    TextAlign align;
  };

  // Wraps lines at `wrapWidth`, if it is set. `format` is used if the text is empty.
  TextLayout(const StyledText& text, const TextFormat& format, std::optional<double> wrapWidth);
  ~TextLayout();

  const std::vector<Line>& lines() const { return lines_; }  // never empty
  double width() const;
  double height() const { return lines_.back().y + lines_.back().height; }

  int lineAt(int byte) const;
  // True if the line is written from right to left, even if parts of it are not.
  bool isRightToLeft(int line) const;
  // Return the horizontal position of a byte index. Where the writing direction changes, an index
  // has two positions: next to the character that starts there, and behind the previous one.
  double position(int line, int byte) const;
  double positionBehind(int line, int byte) const;
  // Returns the start or end of a character, whichever is closest to this position.
  int byteNear(int line, double x) const;
  // Returns the first byte of the character at this position, or nothing if there is no character.
  std::optional<int> byteAt(int line, double x) const;

  // Returns the area covered by the letters of a line, relative to its top left corner.
  Rect ink(int line) const;
  // Draws a line into a picture, with its top left corner at this point.
  void draw(int line, Pixels& to, Point corner, double scale) const;

 private:
  struct ShapedLine;
  struct Shapes;
  void addParagraph(const StyledText& text, const TextFormat& format, int start, int end);
  void addPortion(const StyledText& text, const TextFormat& format, int start, int end);
  void addLine(const StyledText& text, const TextFormat& format, const ShapedLine& shaped);
  Line extentOf(const ShapedLine& shaped) const;

  std::unique_ptr<Shapes> shapes_;
  std::vector<Line> lines_;
};
