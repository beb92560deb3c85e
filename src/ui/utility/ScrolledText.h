#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/display/Sprite.h"

class ScrollBar;
class TextField;

// A text of any length in a box, scrolled line by line by bar, wheel and, unless the pointer marks
// it, swipe. The bar shows only when it is needed. A click on a link raises a LinkEvent.
class ScrolledText : public Sprite {
 public:
  explicit ScrolledText(const Ref<TextField>& field, bool selectable = false);
  // Takes the place, the box and the look of a field of the artwork.
  static ScrolledText& over(TextField& field, bool selectable = false);

  // These two go back to the first line.
  void setText(std::string_view text);
  void setHtmlText(std::string_view markup);
  void scrollToEnd();

  // As a log, which forgets its oldest lines beyond the most. However many arrive, it is laid out
  // once in a frame, and only while it is on the stage, nothing in it is marked and no click on a
  // name has begun.
  void addLine(std::string markup);
  void clearLines();
  const std::deque<std::string>& lines() const { return lines_; }
  std::size_t maxLines = 100;  // five times as many while somebody reads back
  // To the last line, with each that comes. Where it isn't set, only for who reads the last one.
  std::optional<bool> autoscroll;
  bool awaited = false;  // the next line is what the player wants to see, until they scroll

  TextField& field() const { return field_; }

 private:
  void showFrom(double line);
  void follow();
  bool leadsToEnd() const;
  void showLines();

  TextField& field_;
  ScrollBar& bar_;
  std::deque<std::string> lines_;
  bool stale_ = false;  // there are lines that do not show yet
};
