#include "runtime/display/TextField.h"

#include <algorithm>
#include <climits>
#include <numbers>
#include <pango/pango.h>

#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/core/Tween.h"
#include "runtime/display/Clipboard.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextPicture.h"
#include "runtime/render/Painter.h"

namespace {

enum Key { backspace = 8, enter = 13, end = 35, home, left, up, right, down, del = 46 };

constexpr double blinkPeriod = 500;      // milliseconds
constexpr double doubleClickTime = 500;  // milliseconds
constexpr double opaque = 1, selectionAlpha = 0.35;

// Returns a valid font size, even for NaN.
double usableSize(double size) { return size >= 1 ? std::min(size, 500.0) : 1; }

double distance(Point a, Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

int countCharacters(std::string_view text) {
  return static_cast<int>(g_utf8_strlen(text.data(), static_cast<gssize>(text.size())));
}

// Returns the index of a character's first byte, or the size of the text if it is too short.
int byteIndex(const std::string& text, int character) {
  const int size = static_cast<int>(text.size());
  int byte = 0;
  for (int i = 0; i < character && byte < size; ++i)
    byte += g_utf8_skip[static_cast<unsigned char>(text[byte])];
  return byte;
}

// Returns the next character of a set such as "a-z0-9\-" and advances `at` past it.
gunichar takeCharacter(const char*& at) {
  const bool escaped = at[0] == '\\' && at[1] != 0;
  if (escaped) ++at;
  const gunichar character = g_utf8_get_char(at);
  at = g_utf8_next_char(at);
  return character;
}

// True if a set such as "a-z0-9\-" contains a character.
bool allows(const std::string& set, gunichar wanted) {
  const char* at = set.c_str();
  while (*at) {
    const gunichar first = takeCharacter(at);
    gunichar last = first;
    // A hyphen that is escaped or at the end of the set stands for itself.
    const bool isRange = at[0] == '-' && at[1] != 0;
    if (isRange) {
      ++at;
      last = takeCharacter(at);
    }
    if (wanted >= first && wanted <= last) return true;
  }
  return false;
}

struct Modifiers {
  bool ctrl = false, shift = false;
};

enum Direction { backward = -1, forward = 1 };
enum class Stop { letter, word };

// Returns the properties of each place where the caret could be, from before the first character to
// behind the last.
std::vector<PangoLogAttr> caretPlaces(std::string text) {
  std::replace(text.begin(), text.end(), '_', 'x');  // treat underscores in names as letters
  std::vector<PangoLogAttr> places(countCharacters(text) + 1);
  pango_get_log_attrs(text.data(), static_cast<int>(text.size()), -1, pango_language_get_default(),
                      places.data(), static_cast<int>(places.size()));
  return places;
}

bool isStop(const PangoLogAttr& place, Direction direction, Stop wanted) {
  if (wanted == Stop::letter) return place.is_cursor_position;
  const bool isWordEdge = direction == backward ? place.is_word_start : place.is_word_end;
  return isWordEdge && place.is_word_boundary;  // an apostrophe doesn't start a new word
}

// Returns the next stop of the caret in this direction. Without a further stop, returns the start
// or the end of the text.
int nextStop(const std::string& text, int from, Direction direction, Stop wanted) {
  const std::vector<PangoLogAttr> places = caretPlaces(text);
  const int limit = direction == backward ? 0 : static_cast<int>(places.size()) - 1;
  int at = from;
  while (at != limit) {
    at += direction;
    if (isStop(places[at], direction, wanted)) return at;
  }
  return limit;
}

// Returns the start of what Backspace deletes. In some scripts, that is only a part of the letter
// before the caret, such as its tone mark.
int backspaceStart(const std::string& text, int caret) {
  const bool deletesPart = caretPlaces(text)[caret].backspace_deletes_character;
  if (deletesPart) return std::max(0, caret - 1);
  return nextStop(text, caret, backward, Stop::letter);
}

// Copies those properties to `format` that differ between `before` and `after`.
void copyChanges(TextFormat& format, const TextFormat& before, const TextFormat& after) {
  if (after.font != before.font) format.font = after.font;
  if (after.size != before.size) format.size = after.size;
  if (after.color != before.color) format.color = after.color;
  if (after.bold != before.bold) format.bold = after.bold;
  if (after.italic != before.italic) format.italic = after.italic;
  if (after.underline != before.underline) format.underline = after.underline;
  if (after.align != before.align) format.align = after.align;
  if (after.leading != before.leading) format.leading = after.leading;
}

// True if an animation is showing an object at more than its usual size.
bool isZooming(const DisplayObject& object) {
  const bool isEnlarged = object.scaleY() > 1;
  return isEnlarged && Tween::running(&object);
}

bool isInsideZoom(const DisplayObject& field) {
  for (const DisplayObject* object = &field; object; object = object->parent()) {
    if (isZooming(*object)) return true;
  }
  return false;
}

// Returns the scale at which to render the text of a field. It is limited during a zoom animation,
// so that the text isn't rendered again for each step.
double renderingScale(const DisplayObject& field, const Painter& painter) {
  constexpr double step = std::numbers::sqrt2;  // between two values of Painter::drawingScale()
  const double limit = step * painter.stageScale();
  const double scale = painter.drawingScale();
  const bool isLimited = scale > limit && isInsideZoom(field);
  return isLimited ? limit : scale;
}

}  // namespace

struct TextField::Impl {
  TextField& field;

  struct Range {
    int from, to;
    bool empty() const { return from == to; }
  };

  StyledText text;
  TextFormat format;
  std::optional<TextEffect> effect;
  std::optional<Color> background;
  double width = 0, height = 0;
  AutoSize autoSize = AutoSize::none;
  bool wrap = false, multiline = false;
  int scrolledTo = 0;  // see topLine()
  double shift = 0;    // how far a long line has scrolled to the left

  bool editable = false, selectable = false, password = false;
  bool focused = false, caretShows = false;
  std::optional<std::string> allowed;
  int maxLength = 0;
  int anchor = 0, caret = 0;  // ends of the selection, in characters
  int presses = 0;            // number of quick presses at the same point
  Point pressedAt;
  double pressedWhen = -INFINITY;
  Ref<Timer> blinking;

  StyledText composed;  // text from an input method, not yet part of `text`
  int composedCaret = 0;
  std::optional<StyledText> cover;  // shown instead of the text, see makeCover()
  // Null until they are needed.
  std::unique_ptr<TextLayout> layout;
  std::unique_ptr<TextPicture> picture;  // reset whenever the text or its visible lines change

  template <class T>
  bool restyle(T TextFormat::*property, T value);
  std::string acceptable(std::string_view typed, int room) const;

  // The text as the player sees it. Bytes and lines refer to this text.
  const StyledText& shown() const { return cover ? *cover : text; }
  void makeCover();
  int byteOf(int character) const { return byteIndex(shown().text, character); }
  int characterOf(int byte) const {
    return countCharacters({shown().text.data(), std::size_t(byte)});
  }

  const TextLayout& laidOut();
  const std::vector<TextLayout::Line>& lines() { return laidOut().lines(); }
  int lineCount() { return static_cast<int>(lines().size()); }
  int topLine();
  int lastTopLine();
  bool isVisible(int line, int top);
  double leftOf(const TextLayout::Line& line) const;
  Point cornerOf(int line);
  Rect span(int line, int fromByte, int toByte);

  int characterAt(Point point);
  int characterInLine(int line, double x);
  std::string linkAt(Point point);
  std::string linkInLine(int line, double x);

  Range selection() const { return {std::min(anchor, caret), std::max(anchor, caret)}; }
  int caretLine() { return laidOut().lineAt(byteOf(caret + composedCaret)); }
  Rect caretBox();
  void followCaret();
  void followCaretSideways();
  std::optional<int> caretAfterKey(int code, Modifiers with);
  int caretAfterArrow(int code, Modifiers with);
  int endOfLine(int line);

  void selectTo(int caret);
  void useShortcut(int code);
  void copySelection(bool cut);
  void deleteByKey(int code, Modifiers with);
  void countPress(Point at, double stageHeight);
  void placeCaret(const MouseEvent& mouse);
  void selectUntilRelease(Stage& stage);
  void dragSelection(Point pointer, double stageHeight);
  void blink();
  void setComposed(std::string_view text, int caret);

  void fitBox();
  int endOfVisibleLines();
  void drawContent(Painter& painter, double scale);
  void drawSelection(Painter& painter, int endLine);
  void renderText(int endLine, double scale);
  void drawText(Painter& painter);
};

// Changes a property of the current text and of any text set later. Returns false if nothing has
// changed.
template <class T>
bool TextField::Impl::restyle(T TextFormat::*property, T value) {
  bool changed = format.*property != value;
  format.*property = value;
  for (StyledText::Run& run : text.runs) {
    if (run.format.*property != value) changed = true;
    run.format.*property = value;
  }
  return changed;
}

// Returns what the player may type of a text, with at most `room` characters.
std::string TextField::Impl::acceptable(std::string_view typed, int room) const {
  std::string text = cleanText(typed);
  if (!multiline) {
    text.erase(text.find_last_not_of('\n') + 1);  // copied text often ends with a line break
    std::replace(text.begin(), text.end(), '\n', ' ');
  }

  std::string accepted;
  const char* at = text.c_str();
  while (*at && room > 0) {
    const gunichar character = g_utf8_get_char(at);
    const char* next = g_utf8_next_char(at);
    const bool isAllowed = character == '\n' || !allowed || allows(*allowed, character);
    if (isAllowed) {
      accepted.append(at, next);
      --room;
    }
    at = next;
  }
  return accepted;
}

// Creates what is shown instead of the text: a dot for each character of a password, or the text
// with the composed text at the caret.
void TextField::Impl::makeCover() {
  cover.reset();
  if (password) {
    const int count = countCharacters(text.text) + countCharacters(composed.text);
    std::string dots;
    for (int i = 0; i < count; ++i) dots += "•";
    cover.emplace().append(dots, format);
  } else if (!composed.text.empty()) {
    const std::string_view all = text.text;
    const int at = byteOf(caret);
    cover.emplace().append(all.substr(0, at), format);
    cover->append(composed.text, composed.runs[0].format);
    cover->append(all.substr(at), format);
  }
}

// Returns the layout of the shown text, and creates it if necessary.
const TextLayout& TextField::Impl::laidOut() {
  if (layout) return *layout;

  const std::optional<double> wrapWidth = wrap ? std::optional(width) : std::nullopt;
  layout = std::make_unique<TextLayout>(shown(), format, wrapWidth);
  // Scroll back if the text has become shorter. lastTopLine() already uses the new layout.
  scrolledTo = std::min(scrolledTo, lastTopLine());
  return *layout;
}

// Returns the index of the first visible line.
int TextField::Impl::topLine() {
  laidOut();  // scrolls back if the text has become shorter
  return scrolledTo;
}

// Returns the index of the first visible line if the text is scrolled to its end.
int TextField::Impl::lastTopLine() {
  const int last = lineCount() - 1;
  int top = last;
  while (top > 0 && isVisible(last, top - 1)) --top;
  return top;
}

// True if at least the upper half of a line can be seen when `top` is the first visible line.
bool TextField::Impl::isVisible(int line, int top) {
  if (line == top || autoSize != AutoSize::none) return true;
  const double middle = lines()[line].y + lines()[line].pitch / 2;
  return middle - lines()[top].y <= height + 1e-6;
}

double TextField::Impl::leftOf(const TextLayout::Line& line) const {
  const double free = width - line.width;
  const bool scrollsSideways = editable && free < 0;
  if (scrollsSideways) return -shift;
  if (line.align == TextAlign::center) return free / 2;
  if (line.align == TextAlign::right) return free;
  return 0;
}

// Returns the top left corner of a line, in the field's own coordinates.
Point TextField::Impl::cornerOf(int index) {
  const TextLayout::Line& line = lines()[index];
  return {leftOf(line), line.y - lines()[topLine()].y};
}

// Returns the bounding box of a range of bytes, as far as it is in this line. The box of an empty
// range has no width.
Rect TextField::Impl::span(int index, int fromByte, int toByte) {
  const TextLayout::Line& line = lines()[index];
  const int first = std::clamp(fromByte, line.start, line.end);
  const int end = std::clamp(toByte, line.start, line.end);

  // The box reaches from the start of its first character to the end of its last one. In
  // right-to-left text, the end is on the left.
  const double from = laidOut().position(index, first);
  const double to = first == end ? from : laidOut().positionBehind(index, end);
  const double left = std::min(from, to);
  const double boxWidth = std::fabs(to - from);

  const Point corner = cornerOf(index);
  return {corner.x + left, corner.y, boxWidth, line.height};
}

// Returns the position between two characters that is closest to a point.
int TextField::Impl::characterAt(Point point) {
  int line = topLine();
  while (line + 1 < lineCount() && cornerOf(line + 1).y <= point.y) ++line;
  return characterInLine(line, point.x);
}

int TextField::Impl::characterInLine(int line, double x) {
  return characterOf(laidOut().byteNear(line, x - cornerOf(line).x));
}

// Returns the link at a point or slightly beside it, or an empty string.
std::string TextField::Impl::linkAt(Point point) {
  for (int line = topLine(); line < lineCount(); ++line) {
    const double top = cornerOf(line).y;
    const bool isHit = point.y >= top && point.y < top + lines()[line].height;
    if (isHit && isVisible(line, topLine())) return linkInLine(line, point.x);
  }
  return {};
}

std::string TextField::Impl::linkInLine(int line, double x) {
  // If there is no link at this point, look for one slightly beside it.
  for (const double offset : {0, -8, 8}) {
    const auto byte = laidOut().byteAt(line, x - cornerOf(line).x + offset);
    if (!byte) continue;
    const std::string& link = shown().runAt(*byte)->link;
    if (!link.empty()) return link;
  }
  return {};
}

Rect TextField::Impl::caretBox() {
  const int byte = byteOf(caret + composedCaret);
  Rect box = span(caretLine(), byte, byte);
  box.width = 1;
  return box;
}

// Scrolls the text so that the caret can be seen.
void TextField::Impl::followCaret() {
  const int line = caretLine();
  const bool isAbove = line < scrolledTo;
  if (isAbove) scrolledTo = line;
  // Scroll down until the caret's line is visible, at the latest as the first line.
  while (!isVisible(line, scrolledTo)) ++scrolledTo;

  followCaretSideways();
  picture.reset();
}

// Scrolls a long line sideways, just far enough to show the caret.
void TextField::Impl::followCaretSideways() {
  const Rect box = caretBox();
  const double caretLeft = shift + box.x;  // distance from the start of the line
  const double caretRight = caretLeft + box.width;
  const double lineWidth = lines()[caretLine()].width + box.width;  // with a caret at its end

  // Each of these is the shift with which the caret or the line's end is at an edge of the box.
  const double caretAtRightEdge = caretRight - width;
  const double caretAtLeftEdge = caretLeft;
  const double lineEndAtRightEdge = std::max(0.0, lineWidth - width);
  shift = std::max(shift, caretAtRightEdge);
  shift = std::min({shift, caretAtLeftEdge, lineEndAtRightEdge});
}

// Returns the new position of the caret, or nothing if this key doesn't move it.
std::optional<int> TextField::Impl::caretAfterKey(int code, Modifiers with) {
  const int line = caretLine();
  const int length = countCharacters(text.text);
  switch (code) {
    case left:
    case right:
      return caretAfterArrow(code, with);
    case up:
      return line == 0 ? 0 : characterInLine(line - 1, caretBox().x);
    case down:
      return line == lineCount() - 1 ? length : characterInLine(line + 1, caretBox().x);
    case home:
      return with.ctrl ? 0 : characterOf(lines()[line].start);
    case end:
      return with.ctrl ? length : endOfLine(line);
  }
  return {};
}

int TextField::Impl::caretAfterArrow(int code, Modifiers with) {
  const bool rightToLeft = laidOut().isRightToLeft(caretLine());
  const int backwardKey = rightToLeft ? right : left;
  const Direction direction = code == backwardKey ? backward : forward;

  const Range selected = selection();
  const bool endsSelection = !selected.empty() && !with.shift && !with.ctrl;
  if (endsSelection) return direction == backward ? selected.from : selected.to;
  return nextStop(shown().text, caret, direction, with.ctrl ? Stop::word : Stop::letter);
}

// Returns the last position of the caret in a line.
int TextField::Impl::endOfLine(int line) {
  const int end = characterOf(lines()[line].end);
  // The end of a wrapped line is also the start of the next one, where the caret would be shown.
  const bool wrapped = line + 1 < lineCount() && lines()[line + 1].start == lines()[line].end;
  return wrapped ? end - 1 : end;
}

// Counts quick presses at almost the same point, for double and triple clicks.
void TextField::Impl::countPress(Point at, double stageHeight) {
  const bool isSoonAfter = Loop::now() - pressedWhen < doubleClickTime;
  const bool isNearby = distance(at, pressedAt) < stageHeight / 30;
  // In a read-only log, a double click selects nothing, because the log shows no new lines while
  // text is selected.
  const bool isRepeated = editable && isSoonAfter && isNearby;
  presses = isRepeated ? presses + 1 : 1;

  pressedAt = at;
  pressedWhen = Loop::now();
}

void TextField::Impl::drawSelection(Painter& painter, int endLine) {
  const int from = byteOf(selection().from), to = byteOf(selection().to);
  for (int line = topLine(); line < endLine; ++line)
    painter.rectangle(span(line, from, to), format.color, selectionAlpha);
}

// Renders the visible lines, unless `picture` already shows them at this scale.
void TextField::Impl::renderText(int endLine, double scale) {
  if (picture && picture->scale() == scale) return;
  std::vector<TextPicture::Line> visible;
  for (int line = topLine(); line < endLine; ++line) visible.push_back({line, cornerOf(line)});
  picture = std::make_unique<TextPicture>(laidOut(), std::move(visible), format, effect, scale);
}

void TextField::Impl::drawText(Painter& painter) {
  // Several tiles need a lot of memory, so delete the pixels of those that can't be seen.
  const bool savesMemory = picture->tiles().size() > 1;
  for (TextPicture::Tile& tile : picture->tiles()) {
    if (painter.visible(tile.area))
      painter.picture(picture->pixelsOf(tile), tile.part, tile.area);
    else if (savesMemory)
      tile.pixels = nullptr;
  }
}

TextField::TextField(double width, double height) : impl_(std::make_unique<Impl>(*this)) {
  impl_->width = width;
  impl_->height = height;
  on(event::press, this, &TextField::press);
  on(event::click, this, &TextField::click);
  on(event::wheel, this, &TextField::turnWheel);
}

TextField::~TextField() = default;

const std::string& TextField::text() const { return impl_->text.text; }

void TextField::setText(std::string_view text) {
  StyledText plain;
  plain.append(cleanText(text), impl_->format);
  show(std::move(plain));
}

void TextField::setHtmlText(std::string_view markup) { show(parseMarkup(markup, impl_->format)); }

void TextField::appendHtmlText(std::string_view markup) {
  const StyledText more = parseMarkup(markup, impl_->format);
  const std::string_view all = more.text;
  int start = 0;
  for (const StyledText::Run& run : more.runs) {
    impl_->text.append(all.substr(start, run.end - start), run.format, run.link);
    start = run.end;
  }
  layOut();
}

void TextField::show(StyledText text) {
  if (text == impl_->text) return;
  const bool caretAtEnd = impl_->caret == length();
  impl_->text = std::move(text);
  impl_->caret = caretAtEnd ? length() : std::min(impl_->caret, length());
  impl_->anchor = impl_->caret;
  layOut();
}

// Must be called after every change that can move letters.
void TextField::layOut() {
  impl_->picture.reset();
  impl_->layout.reset();
  impl_->makeCover();
  changed();
  if (impl_->autoSize != AutoSize::none) impl_->fitBox();
}

// Resizes the box to fit the text, and keeps its left edge, centre or right edge in place.
void TextField::Impl::fitBox() {
  const double widthBefore = width;
  if (!wrap) width = laidOut().width();
  height = laidOut().height();

  // The left edge moves to the right if the box has become narrower.
  const double shrunk = widthBefore - width;
  double moved = 0;
  if (autoSize == AutoSize::center) moved = shrunk * 0.5;
  if (autoSize == AutoSize::right) moved = shrunk;

  // The field may be scaled or rotated, so move it along its own horizontal axis.
  const Matrix m = field.matrix();
  field.setPosition(field.x() + m.a * moved, field.y() + m.b * moved);
}

const TextFormat& TextField::format() const { return impl_->format; }

void TextField::setFormat(const TextFormat& wanted) {
  const TextFormat before = impl_->format;
  TextFormat after = wanted;
  after.size = usableSize(after.size);
  if (after == before) return;

  impl_->format = after;
  // Change only what differs, so that words keep the colours and styles from their markup.
  for (StyledText::Run& run : impl_->text.runs) copyChanges(run.format, before, after);
  if (after.size != before.size) shrunkBy = 0;  // this size was chosen by the caller
  layOut();
}

void TextField::setTextSize(double size) {
  shrunkBy = 0;
  if (impl_->restyle(&TextFormat::size, usableSize(size))) layOut();
}

void TextField::setTextColor(Color color) {
  if (impl_->restyle(&TextFormat::color, color)) layOut();
}

const std::optional<TextEffect>& TextField::effect() const { return impl_->effect; }

void TextField::setEffect(std::optional<TextEffect> effect) {
  if (effect == impl_->effect) return;
  impl_->effect = effect;
  impl_->picture.reset();
  changed();
}

TextField::AutoSize TextField::autoSize() const { return impl_->autoSize; }

void TextField::setAutoSize(AutoSize mode) {
  impl_->autoSize = mode;
  layOut();
}

bool TextField::wordWrap() const { return impl_->wrap; }

void TextField::setWordWrap(bool wrap) {
  impl_->wrap = wrap;
  layOut();
}

void TextField::setMultiline(bool multiline) { impl_->multiline = multiline; }
bool TextField::multiline() const { return impl_->multiline; }

void TextField::setBackground(std::optional<Color> color) {
  impl_->background = color;
  changed();
}

double TextField::width() const { return impl_->width * std::fabs(scaleX()); }
double TextField::height() const { return impl_->height * std::fabs(scaleY()); }

void TextField::setWidth(double width) {
  const bool followsText = impl_->autoSize != AutoSize::none && !impl_->wrap;
  const double wanted = width / std::fabs(scaleX());
  const bool valid = wanted >= 0 && std::isfinite(wanted);
  if (followsText || !valid || wanted == impl_->width) return;
  impl_->width = wanted;
  layOut();
}

void TextField::setHeight(double height) {
  const bool followsText = impl_->autoSize != AutoSize::none;
  const double wanted = height / std::fabs(scaleY());
  const bool valid = wanted >= 0 && std::isfinite(wanted);
  if (followsText || !valid || wanted == impl_->height) return;
  impl_->height = wanted;
  layOut();
}

Rect TextField::contentBounds() const { return {0, 0, impl_->width, impl_->height}; }

bool TextField::covers(Point local) const {
  const Rect box = contentBounds();
  return Rect{frame.x, frame.y, box.width + frame.width, box.height + frame.height}.contains(local);
}

double TextField::textWidth() const { return impl_->laidOut().width(); }
double TextField::textHeight() const { return impl_->laidOut().height(); }
int TextField::lineCount() const { return impl_->lineCount(); }
int TextField::length() const { return countCharacters(impl_->text.text); }

std::optional<Rect> TextField::characterBounds(int index) const {
  if (index < 0) return {};
  const int from = impl_->byteOf(index), to = impl_->byteOf(index + 1);
  const bool isBehindText = from == to;
  if (isBehindText) return {};
  return impl_->span(impl_->laidOut().lineAt(from), from, to);
}

int TextField::scrollLine() const { return impl_->topLine() + 1; }
int TextField::maxScrollLine() const { return impl_->lastTopLine() + 1; }

void TextField::setScrollLine(int line) {
  const int top = std::clamp(line, 1, maxScrollLine()) - 1;
  if (top == impl_->scrolledTo) return;
  impl_->scrolledTo = top;
  impl_->picture.reset();
  changed();
}

void TextField::turnWheel(const MouseEvent& event) {
  if (wheelScrolls) setScrollLine(scrollLine() - toInt(std::clamp(event.delta, -1e6, 1e6)));
}

void TextField::draw(Painter& painter) const {
  if (impl_->background) painter.rectangle(contentBounds(), *impl_->background, opaque);

  const bool hasContent = !impl_->text.text.empty() || impl_->focused;
  if (!hasContent) return;

  const double scale = renderingScale(*this, painter);
  const bool canBeSeen = scale > 0;  // false if the scale isn't a number
  if (!canBeSeen) return;

  const double width = impl_->width, height = impl_->height;
  const bool scrollsSideways = impl_->editable && textWidth() > width;
  if (!scrollsSideways) return impl_->drawContent(painter, scale);

  // Cut off a long line at the sides only. Its letters may extend above and below the box.
  const Rect betweenSides{0, -height, width, 3 * height};
  painter.pushClip(betweenSides);
  impl_->drawContent(painter, scale);
  painter.popClip();
}

// Draws the selection, the visible lines and the caret.
void TextField::Impl::drawContent(Painter& painter, double scale) {
  const int endLine = endOfVisibleLines();
  if (focused) drawSelection(painter, endLine);
  renderText(endLine, scale);
  drawText(painter);
  if (caretShows) painter.rectangle(caretBox(), format.color, opaque);
}

// Returns the index behind the last visible line.
int TextField::Impl::endOfVisibleLines() {
  const int top = topLine();
  int line = top;
  while (line < lineCount() && isVisible(line, top)) ++line;
  return line;
}

void TextField::setEditable(bool editable) {
  impl_->editable = editable;
  layOut();
}

bool TextField::editable() const { return impl_->editable; }
void TextField::setSelectable(bool selectable) { impl_->selectable = selectable; }

void TextField::setPassword(bool hidden) {
  impl_->password = hidden;
  layOut();
}

void TextField::setAllowed(std::optional<std::string> characters) {
  if (characters) characters = cleanText(*characters);
  impl_->allowed = std::move(characters);
}

void TextField::setMaxLength(int characters) { impl_->maxLength = characters; }

bool TextField::takesFocus() const { return impl_->editable || impl_->selectable; }

void TextField::setFocused(bool focused) {
  // Accept the text that is still being composed. Otherwise, a click on a button would discard the
  // last syllable.
  if (composing()) {
    const std::string unfinished = composed();
    type(unfinished);
  }

  impl_->focused = focused;
  if (impl_->blinking) impl_->blinking->stop();
  impl_->blinking = {};
  impl_->caretShows = focused && impl_->editable;
  if (impl_->caretShows)
    impl_->blinking = Timer::every(blinkPeriod, this, [this] { impl_->blink(); });
  changed();
}

void TextField::Impl::blink() {
  const bool windowActive = field.stage() && field.stage()->active();
  caretShows = windowActive && !caretShows;
  field.changed();
}

void TextField::select(int from, int to) {
  impl_->anchor = std::clamp(from, 0, length());
  impl_->selectTo(to);
}

bool TextField::marked() const { return impl_->focused && impl_->anchor != impl_->caret; }

Rect TextField::caret() const { return impl_->caretBox(); }

void TextField::moveCaret(int to, bool selecting) {
  if (selecting)
    impl_->selectTo(to);
  else
    select(to, to);
}

// Moves the caret, and selects the text between the start of the selection and the caret.
void TextField::Impl::selectTo(int place) {
  caret = std::clamp(place, 0, field.length());
  followCaret();
  if (blinking) {
    blinking->restart();
    caretShows = true;
  }
  field.changed();
  field.dispatch(event::scroll);  // followCaret() may have scrolled the text
}

// Replaces a range of characters as if the player had typed the text.
void TextField::edit(int from, int to, std::string_view clean) {
  if (from == to && clean.empty()) return;
  impl_->text.replace(byteIndex(text(), from), byteIndex(text(), to), clean, impl_->format);
  layOut();
  const int caret = from + countCharacters(clean);
  select(caret, caret);
  dispatch(event::change);
}

void TextField::type(std::string_view typed) {
  if (!impl_->editable) return;
  compose({}, 0);  // removes the composed text

  // The typed text replaces the selection.
  const auto [from, to] = impl_->selection();
  const int keptLength = length() - (to - from);
  const bool isLimited = impl_->maxLength > 0;
  const int room = isLimited ? impl_->maxLength - keptLength : INT_MAX;
  const std::string accepted = impl_->acceptable(typed, room);
  if (!accepted.empty()) edit(from, to, accepted);
}

void TextField::paste() {
  // Never paste a password into a visible field. This could happen by accident, because SDL still
  // returns the last copied text after the user has copied an image.
  static std::string lastPassword;
  const std::string copy = Clipboard::read();
  const bool wouldShowPassword = !impl_->password && copy == lastPassword;
  if (wouldShowPassword) return;

  if (impl_->password) {
    // Players may paste an e-mail address into the wrong field first, so it isn't a password.
    const bool isAddress = copy.find('@') != std::string::npos;
    lastPassword = isAddress ? "" : copy;
  }
  type(copy);
}

void TextField::compose(std::string_view text, int caret) {
  const bool wasComposing = composing();
  const bool changesNothing = text.empty() && !wasComposing;
  if (!impl_->editable || changesNothing) return;

  impl_->setComposed(text, caret);
  layOut();
  select(impl_->caret, impl_->caret);  // scrolls to the new place of the caret

  // Screens show a hint in a blank field.
  const bool blankChanged = impl_->text.text.empty() && composing() != wasComposing;
  if (blankChanged) dispatch(event::change);
}

// Replaces the composed text. The caller must call layOut() afterwards.
void TextField::Impl::setComposed(std::string_view newText, int newCaret) {
  composed = {};
  composedCaret = 0;
  if (newText.empty()) return;

  // The composed text takes the place of the selection.
  const auto [from, to] = selection();
  field.edit(from, to, {});

  TextFormat underlined = format;
  underlined.underline = true;
  composed.append(cleanText(newText), underlined);
  composedCaret = std::clamp(newCaret, 0, countCharacters(composed.text));
}

const std::string& TextField::composed() const { return impl_->composed.text; }
bool TextField::blank() const { return impl_->text.text.empty() && !composing(); }

void TextField::key(int code, bool ctrl, bool shift) {
  if (!takesFocus()) return;

  const bool isShortcut = ctrl && (code == 'A' || code == 'C' || code == 'V' || code == 'X');
  const Modifiers modifiers{ctrl, shift};
  if (isShortcut) {
    impl_->useShortcut(code);
  } else if (const auto caret = impl_->caretAfterKey(code, modifiers)) {
    moveCaret(*caret, shift);
  } else if (impl_->editable) {
    if (code == enter && impl_->multiline) type("\n");
    if (code == backspace || code == del) impl_->deleteByKey(code, modifiers);
  }
}

// Handles a letter that was pressed together with Ctrl.
void TextField::Impl::useShortcut(int code) {
  if (code == 'A') field.select(0, field.length());
  if (code == 'V') field.paste();
  const bool cut = code == 'X' && editable;
  if (code == 'C' || code == 'X') copySelection(cut);
}

void TextField::Impl::copySelection(bool cut) {
  const auto [from, to] = selection();
  if (from == to || password) return;
  const int firstByte = byteIndex(text.text, from);
  Clipboard::write(text.text.substr(firstByte, byteIndex(text.text, to) - firstByte));
  if (cut) field.edit(from, to, {});
  field.dispatch(event::copy);
}

// Deletes the selection or, if nothing is selected, the letter or word next to the caret.
void TextField::Impl::deleteByKey(int code, Modifiers with) {
  auto [from, to] = selection();
  if (from == to) {
    if (code == del)
      to = nextStop(shown().text, to, forward, with.ctrl ? Stop::word : Stop::letter);
    else if (with.ctrl)
      from = nextStop(shown().text, from, backward, Stop::word);
    else
      from = backspaceStart(shown().text, from);
  }
  field.edit(from, to, {});
}

// Selects the word around the caret, or the last word before it in the same line. In front of the
// first word of the text, selects that word.
void TextField::selectWord() {
  const std::string& text = impl_->shown().text;
  const int caret = impl_->caret;
  // Search from behind the next character, because a word may start at the caret.
  const int wordOrTextStart = nextStop(text, caret + 1, backward, Stop::word);

  const int firstByte = impl_->byteOf(wordOrTextStart);
  const std::string beforeCaret = text.substr(firstByte, impl_->byteOf(caret) - firstByte);
  const bool isInEarlierLine = beforeCaret.find('\n') != std::string::npos;
  if (isInEarlierLine) return;

  // The text may start with a space, so search for the word from its end.
  const int wordEnd = nextStop(text, wordOrTextStart, forward, Stop::word);
  const int wordStart = nextStop(text, wordEnd, backward, Stop::word);
  select(wordStart, wordEnd);
}

void TextField::press(const MouseEvent& mouse) {
  Stage* const stage = this->stage();
  if (!takesFocus() || !stage) return;

  impl_->countPress(mouse.stage, stage->stageHeight());
  if (impl_->presses == 1)
    impl_->placeCaret(mouse);
  else if (impl_->presses == 2)
    selectWord();
  else
    select(0, length());

  if (impl_->selectable) impl_->selectUntilRelease(*stage);
}

void TextField::Impl::placeCaret(const MouseEvent& mouse) {
  Point at = field.toLocal(mouse.stage);
  // Don't go beyond the last visible line.
  at.y = std::min(at.y, height - lines()[0].pitch / 2);
  field.moveCaret(characterAt(at), mouse.shift);
}

// Selects text up to the pointer until it is released, even outside the field.
void TextField::Impl::selectUntilRelease(Stage& stage) {
  stage.off(event::move, &field);
  stage.on(event::move, &field,
           [this, &stage](MouseEvent& moved) { dragSelection(moved.stage, stage.stageHeight()); });
  stage.once(event::release, &field, [this, &stage] { stage.off(event::move, &field); });
}

// Selects text up to the pointer, but ignores small movements during a click.
void TextField::Impl::dragSelection(Point pointer, double stageHeight) {
  const bool isNearPress = distance(pointer, pressedAt) <= stageHeight / 120;
  // After a double click, a word is already selected, although the pointer hasn't been dragged yet.
  const bool isSelecting = presses == 1 && field.marked();
  if (isNearPress && !isSelecting) return;

  selectTo(characterAt(field.toLocal(pointer)));
}

void TextField::click(const MouseEvent& event) {
  const std::string link = impl_->linkAt(toLocal(event.stage));
  if (link.empty() || marked()) return;
  dispatch(LinkEvent(link));
}
