#include "runtime/display/TextField.h"

#include <algorithm>
#include <climits>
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

constexpr double blinkPeriod = 500;  // milliseconds
constexpr double selectionAlpha = 0.35;

// Returns a valid font size, even for NaN.
double usableSize(double size) { return size >= 1 ? std::min(size, 500.0) : 1; }

int characters(std::string_view text) {
  return static_cast<int>(g_utf8_strlen(text.data(), static_cast<gssize>(text.size())));
}

// True if a set such as "a-z0-9\-" contains a character.
bool allows(const std::string& set, gunichar wanted) {
  const char* at = set.c_str();
  const auto take = [&] {
    if (*at == '\\' && at[1]) ++at;
    const gunichar character = g_utf8_get_char(at);
    at = g_utf8_next_char(at);
    return character;
  };
  while (*at) {
    const gunichar first = take();
    const bool range = *at == '-' && at[1];
    if (range) ++at;
    const gunichar last = range ? take() : first;
    if (wanted >= first && wanted <= last) return true;
  }
  return false;
}

enum class Stop { letter, word, backspace };

// Returns the next position of the caret in the direction of `step`. Only `backspace` can stop
// inside a letter that consists of several characters.
int nextStop(std::string text, int from, int step, Stop wanted) {
  std::replace(text.begin(), text.end(), '_', 'x');  // treat underscores in names as letters
  std::vector<PangoLogAttr> places(characters(text) + 1);
  const int last = static_cast<int>(places.size()) - 1;
  pango_get_log_attrs(text.data(), static_cast<int>(text.size()), -1, pango_language_get_default(),
                      places.data(), last + 1);
  const bool single = wanted == Stop::backspace && places[from].backspace_deletes_character;
  const auto stops = [&](int at) {
    if (single || (step < 0 ? at <= 0 : at >= last)) return true;
    const PangoLogAttr& place = places[at];
    if (wanted != Stop::word) return bool(place.is_cursor_position);
    // An apostrophe doesn't start a new word.
    return (step < 0 ? place.is_word_start : place.is_word_end) && place.is_word_boundary;
  };
  do from += step;
  while (!stops(from));
  return std::clamp(from, 0, last);
}

}  // namespace

struct TextField::Impl {
  StyledText text;
  TextFormat format;
  std::optional<TextEffect> effect;
  std::optional<Color> background;
  double width, height;
  AutoSize autoSize = AutoSize::none;
  bool wrap = false, multiline = false;
  int firstLine = 0;
  double shift = 0;  // how far a long line has scrolled to the left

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
  // Shown instead of the text: dots for a password, or the text including `composed`.
  std::optional<StyledText> cover;
  // Null until they are needed.
  std::unique_ptr<TextLayout> layout;
  std::unique_ptr<TextPicture> picture;

  // Changes a property of the current text and of any text set later. Returns false if nothing has
  // changed.
  template <class T>
  bool restyle(T TextFormat::*member, T value) {
    bool changed = std::exchange(format.*member, value) != value;
    for (StyledText::Run& run : text.runs)
      changed |= std::exchange(run.format.*member, value) != value;
    return changed;
  }

  const StyledText& shown() const { return cover ? *cover : text; }
  void makeCover();

  const TextLayout& lines() {
    if (layout) return *layout;
    layout =
        std::make_unique<TextLayout>(shown(), format, wrap ? std::optional(width) : std::nullopt);
    firstLine = std::min(firstLine, lastFirstLine());
    return *layout;
  }

  int byteOf(int character) const {
    const std::string& all = shown().text;
    int at = 0;
    for (; character > 0 && at < static_cast<int>(all.size()); --character)
      at += g_utf8_skip[static_cast<unsigned char>(all[at])];
    return at;
  }
  int characterOf(int byte) const { return characters({shown().text.data(), std::size_t(byte)}); }

  // True if at least the upper half of a line is visible when `first` is the top line.
  bool shows(int line, int first) {
    const auto& all = lines().lines();
    return line == first || autoSize != AutoSize::none ||
           all[line].y + all[line].pitch / 2 - all[first].y <= height + 1e-6;
  }
  int lastFirstLine() {
    const int last = static_cast<int>(lines().lines().size()) - 1;
    int first = last;
    while (first > 0 && shows(last, first - 1)) --first;
    return first;
  }

  Point cornerOf(int line) {
    const auto& all = lines().lines();
    const double free = width - all[line].width;
    const TextAlign align = all[line].align;
    double x = align == TextAlign::center ? free / 2 : align == TextAlign::right ? free : 0;
    if (editable && free < 0) x = -shift;
    return {x, all[line].y - all[firstLine].y};
  }

  int characterAt(Point point) {
    const auto& all = lines().lines();
    int line = firstLine;
    while (line + 1 < static_cast<int>(all.size()) && cornerOf(line + 1).y <= point.y) ++line;
    return characterOf(layout->placeAt(line, point.x - cornerOf(line).x));
  }

  // Returns the link at or near a point, or an empty string.
  std::string linkAt(Point point) {
    const auto& all = lines().lines();
    for (int line = firstLine; line < static_cast<int>(all.size()); ++line) {
      const Point corner = cornerOf(line);
      if (point.y < corner.y || point.y >= corner.y + all[line].height || !shows(line, firstLine))
        continue;
      for (double beside : {0, -8, 8}) {
        const auto byte = layout->characterAt(line, point.x - corner.x + beside);
        const std::string link = byte ? shown().runAt(*byte)->link : "";
        if (!link.empty()) return link;
      }
    }
    return {};
  }

  std::pair<int, int> selection() const {
    return {byteOf(std::min(anchor, caret)), byteOf(std::max(anchor, caret))};
  }

  // Returns the bounding box of a range of bytes in a line.
  Rect span(int line, int fromByte, int toByte) {
    const auto& all = lines().lines()[line];
    const Point corner = cornerOf(line);
    const double a = layout->position(line, std::clamp(fromByte, all.start, all.end));
    const double b = fromByte == toByte
                         ? a
                         : layout->position(line, std::clamp(toByte, all.start, all.end), true);
    return {corner.x + std::min(a, b), corner.y, std::fabs(b - a), all.height};
  }

  Rect caretBox() {
    const int byte = byteOf(caret + composedCaret), line = lines().lineAt(byte);
    Rect box = span(line, byte, byte);
    box.width = 1;
    return box;
  }

  void followCaret() {
    const int line = lines().lineAt(byteOf(caret + composedCaret));
    firstLine = std::min(firstLine, line);
    while (!shows(line, firstLine)) ++firstLine;
    const Rect box = caretBox();
    const double hidden = std::max(0.0, layout->lines()[line].width + box.width - width);
    const double x = shift + box.x;  // distance of the caret from the start of the line
    shift = std::min({std::max(shift, x + box.width - width), x, hidden});
    picture.reset();
  }
};

void TextField::Impl::makeCover() {
  cover.reset();
  if (password) {
    std::string dots;
    for (int i = characters(text.text) + characters(composed.text); i > 0; --i) dots += "•";
    cover.emplace().append(dots, format);
  } else if (!composed.text.empty()) {
    const int at = byteOf(caret);
    const std::string_view all = text.text;
    cover.emplace().append(all.substr(0, at), format);
    cover->append(composed.text, composed.runs[0].format);
    cover->append(all.substr(at), format);
  }
}

TextField::TextField(double width, double height) : impl_(std::make_unique<Impl>()) {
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
  int at = 0;
  for (const StyledText::Run& run : more.runs) {
    impl_->text.append(std::string_view(more.text).substr(at, run.end - at), run.format, run.link);
    at = run.end;
  }
  layOut();
}

void TextField::show(StyledText text) {
  if (text == impl_->text) return;
  // If the caret was at the end of the text, keep it there.
  const bool behind = impl_->caret == length();
  impl_->text = std::move(text);
  impl_->caret = behind ? length() : std::min(impl_->caret, length());
  impl_->anchor = impl_->caret;
  layOut();
}

// Must be called after every change that can move letters.
void TextField::layOut() {
  Impl& my = *impl_;
  my.picture.reset();
  my.layout.reset();
  my.makeCover();
  changed();
  if (my.autoSize == AutoSize::none) return;
  const double before = my.width;
  if (!my.wrap) my.width = textWidth();
  my.height = textHeight();
  const double moved = (before - my.width) * (my.autoSize == AutoSize::center  ? 0.5
                                              : my.autoSize == AutoSize::right ? 1
                                                                               : 0);
  const Matrix m = matrix();
  setPosition(x() + m.a * moved, y() + m.b * moved);
}

const TextFormat& TextField::format() const { return impl_->format; }

void TextField::setFormat(const TextFormat& wanted) {
  TextFormat format = wanted;
  format.size = usableSize(format.size);
  bool changed = false;
  const auto pass = [&](auto member) {
    if (format.*member != impl_->format.*member) changed |= impl_->restyle(member, format.*member);
  };
  if (format.size != impl_->format.size) shrunkBy = 0;
  pass(&TextFormat::font);
  pass(&TextFormat::size);
  pass(&TextFormat::color);
  pass(&TextFormat::bold);
  pass(&TextFormat::italic);
  pass(&TextFormat::underline);
  pass(&TextFormat::align);
  pass(&TextFormat::leading);
  if (changed) layOut();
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
  const double wanted = width / std::fabs(scaleX());
  if (!(wanted >= 0 && std::isfinite(wanted)) || wanted == impl_->width) return;
  if (impl_->autoSize != AutoSize::none && !impl_->wrap) return;
  impl_->width = wanted;
  layOut();
}

void TextField::setHeight(double height) {
  const double wanted = height / std::fabs(scaleY());
  if (!(wanted >= 0 && std::isfinite(wanted)) || wanted == impl_->height) return;
  if (impl_->autoSize != AutoSize::none) return;
  impl_->height = wanted;
  layOut();
}

Rect TextField::contentBounds() const { return {0, 0, impl_->width, impl_->height}; }

bool TextField::covers(Point local) const {
  const Rect box = contentBounds();
  return Rect{frame.x, frame.y, box.width + frame.width, box.height + frame.height}.contains(local);
}

double TextField::textWidth() const { return impl_->lines().width(); }
double TextField::textHeight() const { return impl_->lines().height(); }
int TextField::lineCount() const { return static_cast<int>(impl_->lines().lines().size()); }
int TextField::length() const { return characters(impl_->text.text); }

std::optional<Rect> TextField::characterBounds(int index) const {
  impl_->lines();
  const int from = impl_->byteOf(index), to = impl_->byteOf(index + 1);
  if (index < 0 || from == to) return {};
  return impl_->span(impl_->layout->lineAt(from), from, to);
}

int TextField::scrollLine() const {
  impl_->lines();
  return impl_->firstLine + 1;
}

int TextField::maxScrollLine() const { return impl_->lastFirstLine() + 1; }

void TextField::setScrollLine(int line) {
  const int first = std::clamp(line, 1, maxScrollLine()) - 1;
  if (first == impl_->firstLine) return;
  impl_->firstLine = first;
  impl_->picture.reset();
  changed();
}

void TextField::turnWheel(const MouseEvent& event) {
  if (wheelScrolls) setScrollLine(scrollLine() - toInt(std::clamp(event.delta, -1e6, 1e6)));
}

void TextField::draw(Painter& painter) const {
  Impl& my = *impl_;
  const Rect box = contentBounds();
  if (my.background) painter.rectangle(box, *my.background, 1);
  if (my.text.text.empty() && !my.focused) return;
  double scale = painter.drawingScale();
  if (!(scale > 0)) return;
  // Limit the scale during a zoom animation, so that the text isn't rendered again for each step.
  const double largest = std::sqrt(2.0) * painter.stageScale();
  for (const DisplayObject* at = this; at && scale > largest; at = at->parent())
    if (at->scaleY() > 1 && Tween::running(at)) scale = largest;

  const int count = lineCount();
  int end = my.firstLine;
  while (end < count && my.shows(end, my.firstLine)) ++end;
  const bool typed = my.editable && textWidth() > box.width;
  if (typed) painter.pushClip({0, -box.height, box.width, 3 * box.height});
  if (my.focused) {
    const auto [from, to] = my.selection();
    for (int line = my.firstLine; line < end; ++line)
      painter.rectangle(my.span(line, from, to), my.format.color, selectionAlpha);
  }
  if (!my.picture || my.picture->scale() != scale) {
    std::vector<TextPicture::Line> shown;
    for (int line = my.firstLine; line < end; ++line) shown.push_back({line, my.cornerOf(line)});
    my.picture =
        std::make_unique<TextPicture>(*my.layout, std::move(shown), my.format, my.effect, scale);
  }
  for (TextPicture::Tile& tile : my.picture->tiles()) {
    if (painter.visible(tile.area))
      painter.picture(my.picture->draw(tile), tile.part, tile.area);
    else if (my.picture->tiles().size() > 1)
      tile.pixels = {};
  }
  if (my.caretShows) painter.rectangle(my.caretBox(), my.format.color, 1);
  if (typed) painter.popClip();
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
  if (composing()) type(std::string(impl_->composed.text));
  impl_->focused = focused;
  if (impl_->blinking) impl_->blinking->stop();
  impl_->blinking = {};
  impl_->caretShows = false;
  if (focused && impl_->editable) {
    impl_->blinking = Timer::every(blinkPeriod, this, [this] {
      impl_->caretShows = !impl_->caretShows && stage() && stage()->active();
      changed();
    });
    impl_->caretShows = true;
  }
  changed();
}

void TextField::select(int from, int to) {
  impl_->anchor = std::clamp(from, 0, length());
  moveCaret(to, true);
}

bool TextField::marked() const { return impl_->focused && impl_->anchor != impl_->caret; }

Rect TextField::caret() const { return impl_->caretBox(); }

void TextField::moveCaret(int to, bool selecting) {
  impl_->caret = std::clamp(to, 0, length());
  if (!selecting) impl_->anchor = impl_->caret;
  impl_->followCaret();
  if (impl_->blinking) {
    impl_->blinking->restart();
    impl_->caretShows = true;
  }
  changed();
  dispatch(event::scroll);
}

// Replaces a range of characters as if the player had typed the text.
void TextField::edit(int from, int to, std::string_view clean) {
  if (from == to && clean.empty()) return;
  const auto byte = [&](int character) {
    return g_utf8_offset_to_pointer(text().c_str(), character) - text().c_str();
  };
  impl_->text.replace(byte(from), byte(to), clean, impl_->format);
  layOut();
  moveCaret(from + characters(clean), false);
  dispatch(event::change);
}

void TextField::type(std::string_view typed) {
  if (!impl_->editable) return;
  compose({}, 0);
  const auto [from, to] = std::minmax({impl_->anchor, impl_->caret});
  int room = impl_->maxLength > 0 ? impl_->maxLength - (length() - (to - from)) : INT_MAX;
  std::string text = cleanText(typed), accepted;
  if (!impl_->multiline) {
    text.erase(text.find_last_not_of('\n') + 1);  // copied text often ends with a line break
    std::replace(text.begin(), text.end(), '\n', ' ');
  }
  for (const char* at = text.c_str(); *at && room > 0; at = g_utf8_next_char(at)) {
    if (*at != '\n' && impl_->allowed && !allows(*impl_->allowed, g_utf8_get_char(at))) continue;
    accepted.append(at, g_utf8_next_char(at) - at);
    --room;
  }
  if (!accepted.empty()) edit(from, to, accepted);
}

void TextField::paste() {
  // The last pasted password, which must never appear in a visible field. SDL may return it again
  // after the user has copied an image.
  static std::string secret;
  const std::string copy = Clipboard::read();
  // Allow an e-mail address to be pasted elsewhere, even if it was first pasted into a password
  // field.
  if (impl_->password) secret = copy.find('@') == std::string::npos ? copy : "";
  if (impl_->password || copy != secret) type(copy);
}

void TextField::compose(std::string_view text, int caret) {
  Impl& my = *impl_;
  const bool before = composing();
  if (!my.editable || (text.empty() && !before)) return;
  my.composed = {};
  my.composedCaret = 0;
  if (!text.empty()) {
    const auto [from, to] = std::minmax({my.anchor, my.caret});
    edit(from, to, {});  // the composed text replaces the selection
    TextFormat underlined = my.format;
    underlined.underline = true;
    my.composed.append(cleanText(text), underlined);
  }
  my.composedCaret = std::clamp(caret, 0, characters(my.composed.text));
  layOut();
  moveCaret(my.caret, false);
  if (my.text.text.empty() && composing() != before) dispatch(event::change);
}

const std::string& TextField::composed() const { return impl_->composed.text; }
bool TextField::blank() const { return impl_->text.text.empty() && !composing(); }

void TextField::key(int code, bool ctrl, bool shift) {
  Impl& my = *impl_;
  if (!takesFocus()) return;
  const auto [from, to] = std::minmax({my.anchor, my.caret});
  const bool selected = from != to;
  if (ctrl && code == 'A') return select(0, length());
  if (ctrl && (code == 'C' || code == 'X')) {
    if (!selected || my.password) return;
    const int first = my.byteOf(from);
    Clipboard::write(text().substr(first, my.byteOf(to) - first));
    if (code == 'X' && my.editable) edit(from, to, {});
    dispatch(event::copy);
    return;
  }
  if (ctrl && code == 'V') return paste();

  const int line = my.lines().lineAt(my.byteOf(my.caret));
  const auto& lines = my.layout->lines();
  // A wrapped line ends where the next one starts, so its last position is one character earlier.
  const auto lineEnd = [&] {
    const int end = my.characterOf(lines[line].end);
    return line + 1 < lineCount() && lines[line + 1].start == lines[line].end ? end - 1 : end;
  };
  const auto inLine = [&](int other) {
    if (other < 0) return 0;
    if (other >= lineCount()) return length();
    const double x = my.caretBox().x - my.cornerOf(other).x;
    return my.characterOf(my.layout->placeAt(other, x));
  };
  const auto next = [&](int step) {
    const Stop single = code == backspace ? Stop::backspace : Stop::letter;
    return nextStop(my.shown().text, my.caret, step, ctrl ? Stop::word : single);
  };
  if (code == left || code == right) {
    const bool back = (code == left) != my.layout->isRightToLeft(line);
    if (selected && !shift && !ctrl) return moveCaret(back ? from : to, false);
    return moveCaret(next(back ? -1 : 1), shift);
  }
  switch (code) {
    case up:
      return moveCaret(inLine(line - 1), shift);
    case down:
      return moveCaret(inLine(line + 1), shift);
    case home:
      return moveCaret(ctrl ? 0 : my.characterOf(lines[line].start), shift);
    case end:
      return moveCaret(ctrl ? length() : lineEnd(), shift);
  }
  if (!my.editable) return;
  if (code == enter && my.multiline) type("\n");
  if (code == backspace) edit(selected ? from : next(-1), to, {});
  if (code == del) edit(from, selected ? to : next(1), {});
}

// Selects the word around the caret, or the last word before it in the same line.
void TextField::selectWord() {
  const std::string& text = impl_->shown().text;
  const int from = nextStop(text, impl_->caret + 1, -1, Stop::word);
  const auto lineBreak = text.find('\n', impl_->byteOf(from));
  if (lineBreak < std::size_t(impl_->byteOf(impl_->caret))) return;
  const int to = nextStop(text, from, 1, Stop::word);
  select(nextStop(text, to, -1, Stop::word), to);
}

void TextField::press(const MouseEvent& mouse) {
  Impl& my = *impl_;
  if (!takesFocus() || !stage()) return;
  Stage* const stage = this->stage();
  const auto distance = [](Point a, Point b) { return std::hypot(a.x - b.x, a.y - b.y); };
  constexpr double doubleClickTime = 500;
  const bool again = Loop::now() - my.pressedWhen < doubleClickTime &&
                     distance(mouse.stage, my.pressedAt) < stage->stageHeight() / 30.0;
  my.presses = again && my.editable ? my.presses + 1 : 1;
  my.pressedAt = mouse.stage;
  my.pressedWhen = Loop::now();
  if (my.presses == 1) {
    Point at = toLocal(mouse.stage);
    // Don't go beyond the last visible line.
    at.y = std::min(at.y, my.height - my.lines().lines()[0].pitch / 2);
    moveCaret(my.characterAt(at), mouse.shift);
  } else if (my.presses == 2) {
    selectWord();
  } else {
    select(0, length());
  }
  if (!my.selectable) return;
  // Keep selecting until the pointer is released, even outside the field.
  stage->off(event::move, this);
  stage->on(event::move, this, [=, this, from = mouse.stage](MouseEvent& moved) {
    const double jitter = stage->stageHeight() / 120.0;  // ignore small movements during a click
    if ((impl_->presses == 1 && marked()) || distance(moved.stage, from) > jitter)
      moveCaret(impl_->characterAt(toLocal(moved.stage)), true);
  });
  stage->once(event::release, this, [=, this] { stage->off(event::move, this); });
}

void TextField::click(const MouseEvent& event) {
  const std::string target = impl_->linkAt(toLocal(event.stage));
  if (target.empty() || marked()) return;
  dispatch(LinkEvent(target));
}
