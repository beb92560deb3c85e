#include "ui/chat/PersistentChatScroller.h"

#include "Droskans.h"
#include "model/chat/ChatLine.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Layout.h"
#include "utility/Dates.h"
#include "utility/ForeignText.h"

namespace {

constexpr double VISIBLE_TIME = 2500, CHAT_UPDATE_TIME = 1000;  // milliseconds
constexpr double FADE_TIME = 0.5;
constexpr double VISUAL_TENSION_BUFFER = 5, roundEnd = 8;

bool isAbleToBeSeen() {
  const SaveState& saved = Droskans::SAVE_STATE();
  return saved.persistentChat() && saved.ageVerified() && saved.chatTosVerified();
}

Sprite& fill(Sprite& ticker) {
  Art::fill(ticker, "PersistentChatScroller");
  return ticker.child<Sprite>("displayPanel");
}

}  // namespace

PersistentChatScroller::PersistentChatScroller() : displayPanel_(fill(*this)) {
  Util::setInput(this, false);
  displayPanel_.setVisible(false);
  resize(displayPanel_.width(), 0);
}

void PersistentChatScroller::resize(double width, double textMargin) {
  textMargin_ = textMargin + VISUAL_TENSION_BUFFER;
  textWidth_ = width - textMargin_ - VISUAL_TENSION_BUFFER - roundEnd;
  displayPanel_.child("lineTxt").setX(textMargin_);
}

void PersistentChatScroller::updateText(const ChatLine& line, bool withTime) {
  const double now = Util::dateToNumber();
  if (!visible() || !isAbleToBeSeen() || std::abs(now - dateLastUpdated_) < CHAT_UPDATE_TIME)
    return;
  dateLastUpdated_ = now;
  write(line, withTime);
  Tween::stop(&displayPanel_);
  displayPanel_.setAlpha(1);
  displayPanel_.setVisible(true);
  if (timer_) timer_->stop();
  timer_ = Timer::once(VISIBLE_TIME, this, [this] { fade(); });
}

// What is too wide loses the end of its message.
void PersistentChatScroller::write(ChatLine line, bool withTime) {
  auto& field = displayPanel_.child<TextField>("lineTxt");
  const std::string whole = line.message;
  const auto fits = [&](std::string message) {
    line.message = std::move(message);
    field.setHtmlText(line.markup(withTime));
    return field.textWidth() <= textWidth_;
  };
  const auto fitsCut = [&](int kept) { return fits(Util::firstCharacters(whole, kept) + " ..."); };
  if (!fits(whole)) {
    int most = 0;
    for (int step = 128; step > 0; step /= 2)
      if (fitsCut(most + step)) most += step;
    fitsCut(most);
  }
  DisplayObject& strip = displayPanel_.child("background");
  strip.setWidth(textMargin_ + field.textWidth() + VISUAL_TENSION_BUFFER + roundEnd);
}

void PersistentChatScroller::fade() {
  animate(&displayPanel_, FADE_TIME, {.alpha = 0},
          {.done = [this] { displayPanel_.setVisible(false); }});
}
