#include "ui/chat/PersistentChatScroller.h"

#include "Droskans.h"
#include "model/chat/ChatLine.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/chat/ChatAgreement.h"
#include "ui/utility/Layout.h"
#include "utility/Dates.h"
#include "utility/ForeignText.h"

namespace {

constexpr double VISIBLE_TIME = 2500, CHAT_UPDATE_TIME = 1000;  // milliseconds
constexpr double FADE_TIME = 0.5;
constexpr double shareOfScreen = 0.8, padding = 12, aboveButton = 34;

}  // namespace

PersistentChatScroller::PersistentChatScroller(DisplayObject& button, Place place)
    : button_(&button), place_(place) {
  Art::fill(*this, "PersistentChatScroller");
  Util::setInput(this, false);
  child("lineTxt").setX(place == beside ? (button.width() + padding) / 2 : padding);
  clear();
}

void PersistentChatScroller::updateText(const ChatLine& line, bool withTime) {
  const double now = Util::dateToNumber();
  if (!isAbleToBeSeen() || std::abs(now - dateLastUpdated_) < CHAT_UPDATE_TIME) return;
  dateLastUpdated_ = now;
  write(line, withTime);
  Tween::stop(this);
  setAlpha(1);
  setVisible(true);
  Loop::turn().on(event::layout, this, &PersistentChatScroller::followButton);
  if (timer_) timer_->stop();
  timer_ = Timer::once(VISIBLE_TIME, this, [this] {
    animate(this, FADE_TIME, {.alpha = 0}, {.done = [this] { clear(); }});
  });
}

bool PersistentChatScroller::isAbleToBeSeen() const {
  return button_ && button_->visible() && Droskans::SAVE_STATE().persistentChat() && mayChat();
}

void PersistentChatScroller::followButton() {
  if (!isAbleToBeSeen()) return clear();
  const Point at = button_->position();
  setPosition(place_ == beside ? at : Point{at.x - button_->width() / 2, at.y - aboveButton});
}

// What is too wide loses the end of its message.
void PersistentChatScroller::write(ChatLine line, bool withTime) {
  auto& field = child<TextField>("lineTxt");
  const double room = shareOfScreen * Droskans::BOUNDS().width - field.x() - padding;
  line.name = Util::shortName(line.name);
  const std::string whole = line.message;
  const auto fits = [&](std::string message) {
    line.message = std::move(message);
    field.setHtmlText(line.markup(withTime));
    return field.textWidth() <= room;
  };
  const auto fitsCut = [&](int kept) { return fits(Util::firstCharacters(whole, kept) + " ..."); };
  if (!fits(whole)) {
    int most = 0;
    for (int step = 128; step > 0; step /= 2)
      if (fitsCut(most + step)) most += step;
    fitsCut(most);
  }
  child("background").setWidth(field.x() + field.textWidth() + padding);
}

void PersistentChatScroller::clear() {
  setVisible(false);
  Loop::turn().off(event::layout, this);
}
