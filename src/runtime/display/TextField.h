#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/display/DisplayObject.h"
#include "runtime/render/Pixels.h"

enum class TextAlign { left, center, right, justify };

struct TextFormat {
  std::string font = "Nunito";
  double size = 15;
  Color color = 0xFFFFFF;
  bool bold = false, italic = false, underline = false;
  TextAlign align = TextAlign::left;
  double leading = 0;  // extra units between lines
  bool operator==(const TextFormat&) const = default;
};

// A shadow or outline behind a text. Blur and distance are in the text's own units.
struct TextEffect {
  double distance = 0, blur = 0, strength = 1, alpha = 1;
  Color color = 0;
  bool operator==(const TextEffect&) const = default;

  static TextEffect shadow(double blur = 5, Color color = 0, double alpha = 1) {
    return {2.5, blur, 1, alpha, color};
  }
  static TextEffect outline(double blur = 1.25, Color color = 0, double alpha = 1) {
    return {0, blur, 10, alpha, color};
  }
};

// A box of text. Its width and height are those of the box: setting them lays the text out anew and
// scales nothing. The text, with its effect, is drawn once after each change and kept as a picture.
class TextField : public DisplayObject {
 public:
  enum class AutoSize { none, left, center, right };

  explicit TextField(double width = 100, double height = 100);
  ~TextField() override;

  // Content. Markup knows font (color, size, face), b, i, u, br, p (align), a (href='event:…') and
  // entities; other tags are dropped, what is not closed ends with the text.
  const std::string& text() const;  // without markup
  void setText(std::string_view text);
  void setHtmlText(std::string_view markup);
  void appendHtmlText(std::string_view markup);

  // The look of the whole text and of what is set later.
  const TextFormat& format() const;
  void setFormat(const TextFormat& format);
  void setTextSize(double size);
  void setTextColor(Color color);
  void setEffect(std::optional<TextEffect> effect);
  const std::optional<TextEffect>& effect() const;

  // Layout. A field that sizes itself keeps its left edge, its centre or its right edge in place.
  void setAutoSize(AutoSize mode);
  AutoSize autoSize() const;
  void setWordWrap(bool wrap);
  bool wordWrap() const;
  void setMultiline(bool multiline);  // whether Enter and line breaks make new lines
  void setBackground(std::optional<Color> color);
  void setBorder(std::optional<Color> color);

  double width() const override;
  double height() const override;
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

  // Typing. `change` is raised for what the player types, not for what the program sets.
  void setEditable(bool editable);
  bool editable() const;
  void setSelectable(bool selectable);
  void setPassword(bool hidden);
  // The characters that may be typed, with ranges such as "a-z0-9"; none allows all, and a
  // backslash takes the next character as it is.
  void setAllowed(std::optional<std::string> characters);
  void setMaxLength(int characters);  // 0 for no limit
  bool tabEnabled = true;
  void select(int from, int to);

  // What the stage hands to the field that has the focus.
  void type(std::string_view text);
  void key(int code, bool ctrl, bool shift);
  void setFocused(bool focused);
  bool takesFocus() const;

 protected:
  void draw(Painter& painter) const override;
  Rect contentBounds() const override;

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};
