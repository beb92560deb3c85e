#include "ui/chat/PersistentChatScroller.h"

#include "Droskans.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/display/TextField.h"
#include "ui/chat/ChatAgreement.h"
#include "ui/utility/Layout.h"
#include "utility/Dates.h"
#include "utility/ForeignText.h"

namespace {

constexpr double VISIBLE_TIME = 2500, CHAT_UPDATE_TIME = 1000;  // milliseconds
constexpr double FRESH_TIME = 4000;  // without room by then, it is no news any more
constexpr double padding = 12;

}  // namespace

PersistentChatScroller::PersistentChatScroller(DisplayObject& button) : button_(&button) {
  Art::fill(*this, "PersistentChatScroller");
  Util::setInput(this, false);
  setVisible(false);
}

void PersistentChatScroller::updateText(const ChatLine& line, bool withTime) {
  const double now = Util::dateToNumber();
  if (!isAbleToBeSeen() || std::abs(now - dateLastUpdated_) < CHAT_UPDATE_TIME) return;
  dateLastUpdated_ = now;
  line_ = line;
  line_.name = Util::shortName(line.name);
  withTime_ = withTime;
  timeLeft_ = VISIBLE_TIME;
  newsUntil_ = Loop::now() + FRESH_TIME;
  seekRoom();
}

bool PersistentChatScroller::isAbleToBeSeen() const {
  return button_ && button_->visible() && Droskans::SAVE_STATE().persistentChat() && mayChat();
}

void PersistentChatScroller::stay(double milliseconds) {
  timeLeft_ -= milliseconds;
  if (timeLeft_ <= 0 || !isAbleToBeSeen()) rest();
  if (!isAbleToBeSeen()) setVisible(false);
}

// The rather shorter and beside the button than whole and elsewhere.
std::optional<Rect> PersistentChatScroller::settle(const FreeRoom& room) {
  if (Loop::now() > newsUntil_) rest();
  if (Loop::now() > newsUntil_ || !isAbleToBeSeen()) return {};
  const double screen = Droskans::BOUNDS().width, hidden = button_->width() / 2;
  for (double share : {0.8, 0.6, 0.4}) {
    write(hidden + padding / 2, share * screen);
    const Rect own{button_->x() + hidden, button_->y() - height() / 2, width() - hidden, height()};
    if (!room.has(own)) continue;
    setPosition(button_->position());
    return own;
  }
  for (double share : {0.8, 0.6, 0.4}) {
    write(padding, share * screen);
    const auto place = room.findForSign(width(), height());
    if (!place) continue;
    setPosition(place->x, place->center().y);
    return place;
  }
  return {};
}

// What is too wide loses the end of its message.
void PersistentChatScroller::write(double from, double widest) {
  auto& field = child<TextField>("lineTxt");
  field.setX(from);
  ChatLine line = line_;
  const auto fits = [&](std::string message) {
    line.message = std::move(message);
    field.setHtmlText(line.markup(withTime_));
    return from + field.textWidth() + padding <= widest;
  };
  const auto fitsCut = [&](int kept) {
    return fits(Util::firstCharacters(line_.message, kept) + " ...");
  };
  if (!fits(line_.message)) {
    int most = 0;
    for (int step = 128; step > 0; step /= 2)
      if (fitsCut(most + step)) most += step;
    fitsCut(most);
  }
  child("background").setWidth(from + field.textWidth() + padding);
}
