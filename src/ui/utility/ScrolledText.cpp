#include "ui/utility/ScrolledText.h"

#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Captions.h"
#include "ui/utility/ScrollBar.h"

ScrolledText::ScrolledText(const Ref<TextField>& field)
    : field_(add(field)), bar_(add(make<ScrollBar>())) {
  constexpr double gap = 6;
  const double width = field_.width(), height = field_.height();
  graphics().fill(0, 0);
  graphics().rect(0, 0, width, height);
  field_.setPosition(0, 0);
  field_.setWordWrap(true);
  field_.setWidth(width - ScrollBar::WIDTH - gap);
  field_.wheelScrolls = false;
  bar_.setX(width - ScrollBar::WIDTH);
  bar_.setHeight(height);
  bar_.listenForWheel(this);
  bar_.listenForSwipe(&field_);
  bar_.on(event::change, this, &ScrolledText::follow);
  field_.on(event::change, this, [this] { showFrom(field_.scrollLine() - 1); });  // by typing
  // The end of a swipe is no click on a link.
  bar_.on(ScrollbarEvent::SWIPE_BEGIN, this, [this] { field_.mouseEnabled = false; });
  bar_.on(ScrollbarEvent::SWIPE_END, this, [this] { field_.mouseEnabled = true; });
  showFrom(0);
}

ScrolledText& ScrolledText::over(TextField& field) {
  Sprite& parent = *field.parent();
  const int index = parent.indexOf(&field);
  const Point place = field.position();
  const auto text = make<ScrolledText>(&field);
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

void ScrolledText::scrollToEnd() {
  wantsEnd_ = stale_;
  showFrom(field_.lineCount());
}

void ScrolledText::addLine(std::string markup) {
  lines_.push_back(std::move(markup));
  for (; lines_.size() > mostLines; ++dropped_) lines_.pop_front();
  if (!std::exchange(stale_, true)) Loop::turn().on(event::layout, this, &ScrolledText::showLines);
}

void ScrolledText::clearLines() {
  lines_.clear();
  shown_.clear();
  dropped_ = 0;
  setText("");
}

bool ScrolledText::atEnd() const { return field_.scrollLine() >= field_.maxScrollLine(); }

int ScrolledText::rowsOfDropped() const {
  const Ref<TextField> measure = Util::duplicateTextField(field_);
  int rows = 0;
  for (std::size_t i = 0; i < std::min(dropped_, shown_.size()); ++i) {
    measure->setHtmlText(shown_[i]);
    rows += measure->lineCount();
  }
  return rows;
}

void ScrolledText::showLines() {
  if (!stage() || bar_.isMoving()) return;
  const bool wasAtEnd = wantsEnd_ || atEnd();
  if (standsStill_ && !wasAtEnd) return;
  const bool toEnd = wantsEnd_ || (wasAtEnd && autoscroll);
  const double place = toEnd ? 0 : field_.scrollLine() - 1 - rowsOfDropped();
  standsStill_ = place < 0 && !wasAtEnd;
  if (standsStill_) return;

  // One by one, since a single text has a limit.
  field_.setText("");
  for (const std::string& line : lines_)
    field_.appendHtmlText(&line == &lines_.front() ? line : "<br>" + line);
  shown_ = lines_;
  dropped_ = 0;
  stale_ = wantsEnd_ = false;
  Loop::turn().off(event::layout, this);
  showFrom(toEnd ? field_.lineCount() : place);
}

void ScrolledText::showFrom(double line) {
  const int hidden = field_.maxScrollLine() - 1;
  bar_.setTrackSize(field_.lineCount());
  bar_.setThumbSize(field_.lineCount() - hidden);
  bar_.setVisible(hidden > 0);
  bar_.setScrollPosition(line);
  follow();
}

void ScrolledText::follow() { field_.setScrollLine(toInt(roundHalfUp(bar_.scrollPosition())) + 1); }
