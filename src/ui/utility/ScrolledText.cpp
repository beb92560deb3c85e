#include "ui/utility/ScrolledText.h"

#include "runtime/core/Numbers.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"
#include "ui/utility/ScrollBar.h"

namespace {

// Narrows a text field to make room for the scroll bar beside it.
void makeRoomForBar(TextField& field) {
  constexpr double gap = 6;
  field.setWidth(field.width() - ScrollBar::WIDTH - gap);
  // A click beside the text still sets the cursor.
  if (field.editable()) field.frame.width += ScrollBar::WIDTH + gap;
}

}  // namespace

ScrolledText::ScrolledText(const Ref<TextField>& field, bool selectable)
    : field_(add(field)), bar_(add(make<ScrollBar>())) {
  // Receive the mouse wheel everywhere, not only over the text.
  const double width = field_.width(), height = field_.height();
  graphics().fill(0, 0);
  graphics().rect(0, 0, width, height);

  field_.setPosition(0, 0);
  field_.setWordWrap(true);
  makeRoomForBar(field_);
  field_.wheelScrolls = false;
  field_.setSelectable(selectable);

  bar_.setX(width - ScrollBar::WIDTH);
  bar_.setHeight(height);
  connectBar();
  if (!selectable) bar_.listenForSwipe(&field_);
  showFrom(0);
}

void ScrolledText::connectBar() {
  bar_.listenForWheel(this);
  bar_.on(event::change, this, &ScrolledText::follow);
  field_.on(event::scroll, this, [this] { showFrom(field_.scrollLine() - 1); });
  // Releasing a swipe must not click a link.
  bar_.on(ScrollbarEvent::SWIPE_BEGIN, this, [this] { field_.mouseEnabled = false; });
  bar_.on(ScrollbarEvent::SWIPE_END, this, [this] { field_.mouseEnabled = true; });
}

ScrolledText& ScrolledText::over(TextField& field, bool selectable) {
  // Remember the field's place, because it moves into the new object.
  Sprite& parent = *field.parent();
  const int index = parent.indexOf(&field);
  const Point place = field.position();
  const auto text = make<ScrolledText>(&field, selectable);
  text->setPosition(place);
  parent.insert(text, index);
  return *text;
}

void ScrolledText::setText(std::string_view text) {
  field_.setText(text);
  showFrom(0);
}

void ScrolledText::setHtmlText(std::string_view markup) {
  field_.setHtmlText(markup);
  showFrom(0);
}

void ScrolledText::scrollToEnd() { showFrom(field_.lineCount()); }

bool ScrolledText::followsNewLines() const {
  return scrollToNextLine || autoscroll.value_or(field_.scrollLine() == field_.maxScrollLine());
}

void ScrolledText::addLine(std::string markup) {
  lines_.push_back(std::move(markup));
  // Nobody reads a hidden text, so scroll to the new line when the text is shown again.
  if (!stage() && !autoscroll) scrollToNextLine = true;

  // Keep more lines while the player reads older ones, so that they don't disappear.
  const std::size_t limit = followsNewLines() ? maxLines : 5 * maxLines;
  while (lines_.size() > limit) lines_.pop_front();

  // Show the line in the next frame. This has no effect if an earlier line is still waiting.
  Loop::phases().on(event::layout, this, &ScrolledText::updateWhenUnused);
}

void ScrolledText::clearLines() {
  lines_.clear();
  setText("");
}

// Called in every frame while there are new lines. Shows them once the text is visible and the
// player isn't using it.
void ScrolledText::updateWhenUnused() {
  if (!stage()) return;
  const bool isBeingUsed = stage()->pointerPressed() || bar_.isMoving() || field_.marked();
  if (isBeingUsed) return;

  const bool showsEnd = followsNewLines();
  const int firstLine = field_.scrollLine() - 1;
  showLines();
  Loop::phases().off(event::layout, this);
  if (showsEnd)
    scrollToEnd();
  else
    showFrom(firstLine);
}

void ScrolledText::showLines() {
  // Append the lines one by one, because each call accepts only a limited amount of text.
  field_.setText("");
  for (const std::string& line : lines_) {
    const bool isFirst = &line == &lines_.front();
    field_.appendHtmlText(isFirst ? line : "<br>" + line);
  }
}

void ScrolledText::showFrom(double line) {
  const int hidden = field_.maxScrollLine() - 1;
  bar_.setTrackSize(field_.lineCount());
  bar_.setThumbSize(field_.lineCount() - hidden);
  bar_.setVisible(hidden > 0);
  bar_.setScrollPosition(line);
  follow();
}

void ScrolledText::follow() {
  scrollToNextLine = false;
  field_.setScrollLine(toInt(roundHalfUp(bar_.scrollPosition())) + 1);
}
