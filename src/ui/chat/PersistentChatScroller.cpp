#include "ui/chat/PersistentChatScroller.h"

#include "Droskans.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/chat/ChatAgreement.h"
#include "ui/menu/MenuScreen.h"
#include "ui/utility/Layout.h"
#include "utility/Dates.h"
#include "utility/UntrustedText.h"

namespace {

constexpr double VISIBLE_TIME = 2.5, FADE_TIME = 0.5;  // seconds
constexpr double CHAT_UPDATE_TIME = 1000;              // milliseconds

}  // namespace

PersistentChatScroller::PersistentChatScroller(DisplayObject& button) : button_(&button) {
  Art::fill(*this, "PersistentChatScroller");
  Util::disableInput(this);
  setVisible(false);
  MenuScreen::current()->on(MenuScreen::PAGE_CHANGE, this, [this] { setVisible(false); });
}

void PersistentChatScroller::updateText(const ChatLine& line) {
  const double now = Util::dateToNumber();
  const bool isTooSoon = std::abs(now - dateLastUpdated_) < CHAT_UPDATE_TIME;
  if (isTooSoon || !isAbleToBeSeen()) return;
  dateLastUpdated_ = now;

  const DisplayObject& place = button_->parent()->child("placeholderChatLine");
  setPosition(place.position());
  write(line, place.width());

  Tween::stop(this);  // the fading of the previous message
  setAlpha(1);
  setVisible(true);
  animate(this, FADE_TIME, {.alpha = 0},
          {.delay = VISIBLE_TIME, .done = [this] { setVisible(false); }});
}

bool PersistentChatScroller::isAbleToBeSeen() const {
  return button_ && button_->visible() && Droskans::SAVE_STATE().persistentChat() && mayChat();
}

// Writes a message. If it is too wide, shortens first the sender's name and then the text.
void PersistentChatScroller::write(ChatLine line, double widest) {
  show(line);
  if (lineWidth() > widest) {
    line.name = Util::shortName(line.name);
    show(line);
  }
  if (lineWidth() > widest) shortenMessage(line, widest);
  child("background").setWidth(lineWidth());
}

// Leaves out the end of the message, so that the line fits.
void PersistentChatScroller::shortenMessage(ChatLine line, double widest) {
  const std::string fullText = line.message;
  int kept = Util::countCharacters(fullText);
  while (lineWidth() > widest && kept > 0) {
    // Characters have different widths, so the estimate may still be too high.
    const int estimate = toInt(kept * widest / lineWidth());
    kept = std::min(kept - 1, estimate);
    line.message = Util::firstCharacters(fullText, kept) + " ...";
    show(line);
  }
}

void PersistentChatScroller::show(const ChatLine& line) {
  child<TextField>("lineTxt").setHtmlText(line.markupWithoutTime());
}

// Returns the width of the text, including a margin on each side.
double PersistentChatScroller::lineWidth() const {
  const auto& field = child<TextField>("lineTxt");
  return field.textWidth() + 2 * field.x();
}
