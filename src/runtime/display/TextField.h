#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/display/DisplayObject.h"
#include "runtime/display/TextFormat.h"

struct StyledText;

// Displays text and optionally lets the player edit it. Setting the width or height resizes the box
// instead of scaling the text. The text starts at the top left corner, without a margin.
//
// Lines below the box are hidden until the text is scrolled. A line that is too wide extends beyond
// the box, except in an editable field. The rendered text is cached until it changes.
class TextField : public DisplayObject {
 public:
  enum class AutoSize { none, left, center, right };

  explicit TextField(double width = 100, double height = 100);
  ~TextField() override;

  // Content. Markup supports font (color, size, face), b, i, u, br, p (align), a (href='event:…')
  // and entities. Other tags are ignored, and unclosed tags apply until the end of the text. A
  // click on a link dispatches a LinkEvent with the part after "event:".
  const std::string& text() const;  // without markup
  void setText(std::string_view text);
  void setHtmlText(std::string_view markup);
  void appendHtmlText(std::string_view markup);

  // The format of the text, which also applies to text that is set later. setFormat() changes only
  // the properties that differ from the previous format, so other formatting from markup is kept.
  // setTextSize() and setTextColor() change the whole text.
  const TextFormat& format() const;
  void setFormat(const TextFormat& format);
  void setTextSize(double size);
  // How much the text size was reduced to fit the box. Setting another text size resets this value
  // to 0.
  double shrunkBy = 0;
  void setTextColor(Color color);
  void setEffect(std::optional<TextEffect> effect);
  const std::optional<TextEffect>& effect() const;

  // Layout. With an AutoSize, the box is resized to fit the text, and its left edge, centre or
  // right edge stays in place. The width of wrapped text doesn't change.
  void setAutoSize(AutoSize mode);
  AutoSize autoSize() const;
  void setWordWrap(bool wrap);
  bool wordWrap() const;
  // Sets whether the player can start a new line with Enter. Line breaks set by the program are
  // always shown.
  void setMultiline(bool multiline);
  bool multiline() const;
  void setBackground(std::optional<Color> color);

  double width() const override;
  double height() const override;
  // Enlarges the area that can be clicked. x and y are its offset from the box, and width and
  // height are added to the size of the box.
  Rect frame;
  void setWidth(double width) override;
  void setHeight(double height) override;

  // Text metrics, in the field's own units.
  double textWidth() const;
  double textHeight() const;
  int lineCount() const;
  int length() const;  // in characters
  // Returns the box of a character, or nothing if the index is out of range.
  std::optional<Rect> characterBounds(int index) const;

  // The first visible line, counted from 1.
  int scrollLine() const;
  int maxScrollLine() const;
  void setScrollLine(int line);
  bool wheelScrolls = true;

  // Typing. `change` is dispatched when the player changes the text, and when blank() changes
  // because of an input method. `scroll` is dispatched whenever the caret has moved.
  void setEditable(bool editable);
  bool editable() const;
  // Sets whether text can be selected with the pointer. Editable fields need this too.
  void setSelectable(bool selectable);
  // Sets whether dots are shown instead of the text. Hidden text can't be copied.
  void setPassword(bool hidden);
  // Sets the characters that can be typed, with ranges such as "a-z0-9". A backslash escapes the
  // next character. Without a set, all characters are allowed.
  void setAllowed(std::optional<std::string> characters);
  void setMaxLength(int characters);  // 0 for no limit
  bool tabEnabled = true;
  void select(int from, int to);
  bool marked() const;  // true if text is selected and the field has focus
  Rect caret() const;

  // Called by the stage for the field that has focus.
  void type(std::string_view text);
  // Shows unfinished text from an input method. The text is accepted when the field loses focus.
  // `caret` is the position of the caret within this text, in characters.
  void compose(std::string_view text, int caret);
  const std::string& composed() const;
  bool composing() const { return !composed().empty(); }
  // True if the field is empty and no text is being composed. A hint can be shown then.
  bool blank() const;
  void key(int code, bool ctrl, bool shift);
  void setFocused(bool focused);
  bool takesFocus() const;

 protected:
  void draw(Painter& painter) const override;
  Rect contentBounds() const override;
  bool covers(Point local) const override;

 private:
  void show(StyledText text);
  void layOut();
  void edit(int from, int to, std::string_view clean);
  void moveCaret(int to, bool selecting);
  void paste();
  void selectWord();
  void press(const MouseEvent& event);
  void click(const MouseEvent& event);
  void turnWheel(const MouseEvent& event);

  struct Impl;
  std::unique_ptr<Impl> impl_;
};
