#pragma once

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
  // A reader who is at the end stays at the end; any other is left where they are.
  void appendHtmlText(std::string_view markup);
  void scrollToEnd();

  TextField& field() const { return field_; }

 private:
  void showFrom(double line);
  void follow();

  TextField& field_;
  ScrollBar& bar_;
};
