#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/display/Sprite.h"

class ScrollBar;
class TextField;

// A text box that scrolls line by line, with a scroll bar, the wheel or a swipe. Swiping selectable
// text selects it instead. Clicking a link dispatches a LinkEvent.
class ScrolledText : public Sprite {
 public:
  explicit ScrolledText(const Ref<TextField>& field, bool selectable = false);
  // Replaces a text field of the artwork with a ScrolledText that contains it.
  static ScrolledText& over(TextField& field, bool selectable = false);

  // Sets the text and scrolls to the first line.
  void setText(std::string_view text);
  void setHtmlText(std::string_view markup);
  void scrollToEnd();

  // Appends a line and drops the oldest lines beyond `maxLines`. The display is updated once per
  // frame, but not while the player is scrolling, selecting text or clicking.
  void addLine(std::string markup);
  void clearLines();
  const std::deque<std::string>& lines() const { return lines_; }
  // Maximum number of lines. It is five times higher while the player reads older lines.
  std::size_t maxLines = 100;
  // Whether to scroll to each new line. If unset, scrolls only if the last line is visible.
  std::optional<bool> autoscroll;
  // Whether to scroll to the next new line regardless of `autoscroll`. Reset whenever the text
  // scrolls.
  bool scrollToNextLine = false;

  TextField& field() const { return field_; }

 private:
  void showFrom(double line);
  void follow();
  bool followsNewLines() const;
  void showLines();

  TextField& field_;
  ScrollBar& bar_;
  std::deque<std::string> lines_;
  bool stale_ = false;  // some lines are not shown yet
};
