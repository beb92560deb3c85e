#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/display/DisplayObject.h"
#include "runtime/display/TextFormat.h"

struct StyledText;

// A box of text. Its width and height are those of the box: setting them lays the text out anew and
// scales nothing. The text fills the box from its top left corner, without a margin. With its
// effect it is drawn once after each change and kept as a picture.
//
// Lines that lie below the box do not show until the text is scrolled. A line that is too wide runs
// over the edge, except while it is typed.
class TextField : public DisplayObject {
 public:
  enum class AutoSize { none, left, center, right };

  explicit TextField(double width = 100, double height = 100);
  ~TextField() override;

  // Content. Markup knows font (color, size, face), b, i, u, br, p (align), a (href='event:…') and
  // entities; other tags are dropped, what is not closed ends with the text. A click on a link
  // raises a LinkEvent with what stands behind "event:".
  const std::string& text() const;  // without markup
  void setText(std::string_view text);
  void setHtmlText(std::string_view markup);
  void appendHtmlText(std::string_view markup);

  // The look of the whole text and of what is set later. A format changes only what differs from
  // the one before, so that what markup has set for itself stays; size and colour change
  // everything.
  const TextFormat& format() const;
  void setFormat(const TextFormat& format);
  void setTextSize(double size);
  // By how much the text was made smaller to fit its box. Setting another size forgets it.
  double shrunkBy = 0;
  void setTextColor(Color color);
  void setEffect(std::optional<TextEffect> effect);
  const std::optional<TextEffect>& effect() const;

  // Layout. A field that sizes itself keeps its left edge, its centre or its right edge in place;
  // one that breaks lines keeps its width.
  void setAutoSize(AutoSize mode);
  AutoSize autoSize() const;
  void setWordWrap(bool wrap);
  bool wordWrap() const;
  // Whether the player can make new lines with Enter. Those that the program sets always show.
  void setMultiline(bool multiline);
  bool multiline() const;
  void setBackground(std::optional<Color> color);

  double width() const override;
  double height() const override;
  // Presses beside the box mean the field, too, as far as its frame reaches: where its corner lies
  // from that of the box, and by how much it is larger.
  Rect frame;
  void setWidth(double width) override;
  void setHeight(double height) override;

  // Metrics, in the field's own units.
  double textWidth() const;
  double textHeight() const;
  int lineCount() const;
  int length() const;  // characters
  // The box of one character; none outside the text.
  std::optional<Rect> characterBounds(int index) const;

  // The first line that shows, counted from 1.
  int scrollLine() const;
  int maxScrollLine() const;
  void setScrollLine(int line);
  bool wheelScrolls = true;

  // Typing. `change` is raised for what the player types, not for what the program sets, and
  // `scroll` whenever the caret has moved, which stays in sight.
  void setEditable(bool editable);
  bool editable() const;
  void setSelectable(bool selectable);  // by the pointer, also what can be typed
  // Shows dots in place of the text, which then can't be copied either.
  void setPassword(bool hidden);
  // The characters that may be typed, with ranges such as "a-z0-9"; none allows all, and a
  // backslash takes the next character as it is.
  void setAllowed(std::optional<std::string> characters);
  void setMaxLength(int characters);  // 0 for no limit
  bool tabEnabled = true;
  void select(int from, int to);
  bool marked() const;  // whether something is selected, and shows so
  Rect caret() const;

  // What the stage hands to the field that has the focus.
  void type(std::string_view text);
  // Shows at the caret what an input method makes up, until it is typed or given up. It counts as
  // typed when the field loses the focus. The caret stands behind so many of its characters.
  void compose(std::string_view text, int caret);
  const std::string& composed() const;
  bool composing() const { return !composed().empty(); }
  // Whether there is room for a hint at what to type. A `change` tells of it.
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
