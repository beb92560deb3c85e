#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/display/Sprite.h"

class ScrollBar;
class TextField;

// A text box with a scroll bar that scrolls line by line. Dispatches a LinkEvent when a link is
// clicked.
class ScrolledText : public Sprite {
 public:
  explicit ScrolledText(const Ref<TextField>& field, bool selectable = false);
  // Wraps a text field of the artwork in a ScrolledText.
  static ScrolledText& over(TextField& field, bool selectable = false);

  // Sets the text and scrolls to the first line.
  void setText(std::string_view text);
  void setHtmlText(std::string_view markup);
  void scrollToEnd();

  // Appends a line, and removes the oldest lines if there are more than `maxLines`. The display
  // isn't updated while the player is scrolling, selecting text or clicking.
  void addLine(std::string markup);
  void clearLines();
  const std::deque<std::string>& lines() const { return lines_; }
  // Maximum number of lines. The limit is five times higher while the player is reading older
  // lines.
  std::size_t maxLines = 100;
  // Whether to scroll to new lines. By default, scrolls only if the last line is visible.
  std::optional<bool> autoscroll;
  // Overrides `autoscroll` for the next new line. Reset when the text scrolls.
  bool scrollToNextLine = false;

  TextField& field() const { return field_; }

 private:
  void connectBar();
  void showFrom(double line);
  void follow();
  bool followsNewLines() const;
  void updateWhenUnused();
  void showLines();

  TextField& field_;
  ScrollBar& bar_;
  std::deque<std::string> lines_;
};
