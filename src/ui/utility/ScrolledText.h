#pragma once

#include <deque>
#include <string>
#include <string_view>

#include "runtime/display/Sprite.h"

class ScrollBar;
class TextField;

// A text of any length in a box, scrolled line by line by bar, wheel and swipe. The bar shows only
// when it is needed. A click on a link raises a LinkEvent.
class ScrolledText : public Sprite {
 public:
  explicit ScrolledText(const Ref<TextField>& field);
  // Takes the place, the box and the look of a field of the artwork.
  static ScrolledText& over(TextField& field);

  // These two go back to the first line.
  void setText(std::string_view text);
  void setHtmlText(std::string_view markup);
  void scrollToEnd();

  // As a log, which forgets its oldest lines beyond the most. However many arrive, it is laid out
  // once in a frame, and only while it is on the stage. A reader who is at the end stays at the
  // end. Any other keeps the place: when that line is due to go, the view stands still until they
  // are back at the end.
  void addLine(std::string markup);
  void clearLines();
  const std::deque<std::string>& lines() const { return lines_; }
  std::size_t mostLines = 100;
  bool autoscroll = true;  // else a reader at the end is left behind too

  TextField& field() const { return field_; }

 private:
  void showFrom(double line);
  void follow();
  bool atEnd() const;
  int rowsOfDropped() const;
  void showLines();

  TextField& field_;
  ScrollBar& bar_;
  std::deque<std::string> lines_, shown_;
  std::size_t dropped_ = 0;  // since the lines were last shown
  bool stale_ = false, standsStill_ = false, wantsEnd_ = false;
};
