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
  if (!isAbleToBeSeen() || std::abs(now - dateLastUpdated_) < CHAT_UPDATE_TIME) return;
  dateLastUpdated_ = now;
  const DisplayObject& place = button_->parent()->child("placeholderChatLine");
  setPosition(place.position());
  write(line, place.width());
  Tween::stop(this);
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
  auto& field = child<TextField>("lineTxt");
  const auto width = [&] { return field.textWidth() + 2 * field.x(); };
  const std::string fullText = line.message;
  field.setHtmlText(line.markup(false));
  if (width() > widest) {
    line.name = Util::shortName(line.name);
    field.setHtmlText(line.markup(false));
  }
  for (int kept = Util::countCharacters(fullText); width() > widest && kept > 0;) {
    kept = std::min(kept - 1, toInt(kept * widest / width()));
    line.message = Util::firstCharacters(fullText, kept) + " ...";
    field.setHtmlText(line.markup(false));
  }
  child("background").setWidth(width());
}
