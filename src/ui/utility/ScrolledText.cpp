#include "ui/utility/ScrolledText.h"

#include "runtime/core/Numbers.h"
#include "runtime/display/Stage.h"
#include "runtime/display/TextField.h"
#include "ui/utility/ScrollBar.h"

ScrolledText::ScrolledText(const Ref<TextField>& field, bool selectable)
    : field_(add(field)), bar_(add(make<ScrollBar>())) {
  constexpr double gap = 6;
  const double width = field_.width(), height = field_.height();
  graphics().fill(0, 0);
  graphics().rect(0, 0, width, height);
  field_.setPosition(0, 0);
  field_.setWordWrap(true);
  field_.setWidth(width - ScrollBar::WIDTH - gap);
  if (field_.editable()) field_.frame.width += ScrollBar::WIDTH + gap;
  field_.wheelScrolls = false;
  bar_.setX(width - ScrollBar::WIDTH);
  bar_.setHeight(height);
  bar_.listenForWheel(this);
  field_.setSelectable(selectable);
  if (!selectable) bar_.listenForSwipe(&field_);
  bar_.on(event::change, this, &ScrolledText::follow);
  field_.on(event::scroll, this, [this] { showFrom(field_.scrollLine() - 1); });
  // Releasing a swipe must not click a link.
  bar_.on(ScrollbarEvent::SWIPE_BEGIN, this, [this] { field_.mouseEnabled = false; });
  bar_.on(ScrollbarEvent::SWIPE_END, this, [this] { field_.mouseEnabled = true; });
  showFrom(0);
}

ScrolledText& ScrolledText::over(TextField& field, bool selectable) {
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
  if (!stage() && !autoscroll)
    scrollToNextLine = true;  // show the new line when the text is visible again
  while (lines_.size() > (followsNewLines() ? 1 : 5) * maxLines) lines_.pop_front();
  if (!std::exchange(stale_, true))
    Loop::phases().on(event::layout, this, &ScrolledText::showLines);
}

void ScrolledText::clearLines() {
  lines_.clear();
  setText("");
}

void ScrolledText::showLines() {
  if (!stage() || stage()->pointerPressed() || bar_.isMoving() || field_.marked()) return;
  const double place = followsNewLines() ? INFINITY : field_.scrollLine() - 1;
  // Append the lines one by one, because each call accepts only a limited amount of text.
  field_.setText("");
  for (const std::string& line : lines_)
    field_.appendHtmlText(&line == &lines_.front() ? line : "<br>" + line);
  stale_ = false;
  Loop::phases().off(event::layout, this);
  showFrom(place);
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
