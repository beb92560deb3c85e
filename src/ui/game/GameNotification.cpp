#include "ui/game/GameNotification.h"

#include "Droskans.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/ItemBook.h"
#include "model/item/ItemRef.h"
#include "model/utility/Queue.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Loop.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Markup.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/LoadingWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "utility/ForeignText.h"
#include "utility/Format.h"

namespace {

constexpr double ANIMATION_DELAY = 0.03;  // seconds for each character
constexpr double ANIMATION_SPEED = 0.9, readingTime = 9.5;
constexpr double OFFSET_Y = -15;
constexpr double stripMargin = 200, stripPadding = 10;
constexpr double edgeGap = 3;   // between the text and the edge of the screen
constexpr double titleGap = 6;  // from a window's upper edge to its title

std::string green(const std::string& text) { return colored(text, "00FF00"); }

std::string shown(const std::string& name) { return Util::escapeHTML(Util::plainName(name)); }

// "id,type"
Record<ItemRef> itemOf(std::string_view data) {
  const std::size_t comma = data.find(',');
  if (comma == data.npos) return nullptr;
  return ItemBook::lookup(toInt(data.substr(0, comma)), toInt(data.substr(comma + 1)));
}

// Empty where there is nothing to say.
std::string textOf(int type, const std::string& name, const std::string& data) {
  using N = GameNotification;
  const std::string who = green(name) + " ";
  const std::string points = std::to_string(toInt(data));
  switch (type) {
    case N::TYPE_FRIEND_LOGIN:
      return who + "has logged in";
    case N::TYPE_FRIEND_REQUEST:
      return who + "has sent you a friend request";
    case N::TYPE_FRIEND_ACCEPT:
      return who + "has accepted your friend request";
    case N::TYPE_ITEM_OBTAIN:
      return itemOf(data) ? who + "has obtained " + itemOf(data)->coloredName() : "";
    case N::TYPE_PVP_AI_EVENT_WIN:
      return who + "has lost to you in Orbenix Night Brawl. " + green("+" + points) + " Points.";
    case N::TYPE_PVP_AI_EVENT_LOSE:
      return who + "has defeated you in Orbenix Night Brawl. " + colored("-" + points, "FF0000") +
             " Points.";
    case N::TYPE_GUILD_ADDED:
      return "You are now a member of the League " + green(name) + "!";
    case N::TYPE_GUILD_REMOVED:
      return "You are no longer a member of the League " + green(name) + "!";
    case N::TYPE_GUILD_INVITED:
      return "You have been invited to the League " + green(shown(data)) + "!";
    case N::TYPE_GLOBAL_MESSAGE:
      return data;
    case N::TYPE_PVE_EVENT_HIGHEST:
      return who + "now has the highest Gauntlet run with " +
             colored(Util::numberFormat(toInt(data)), "FFFF00") + " points!";
    case N::TYPE_GUILD_RANK_CHANGED:
      return "Your League rank is now " + name;
    default:
      return who;
  }
}

}  // namespace

GameNotification::GameNotification() : queue_(make<Queue>()) {
  Art::fill(*this, "GameNotification");
  Util::setInput(this, false);
  setPosition(Droskans::DEFAULT_CENTER.x, OFFSET_Y);
  Util::anchor(this, Util::POSITION_TOP_CENTER);
  setAlpha(0);
  setVisible(false);
  queue_->on(event::complete, this, &GameNotification::hide);
}

GameNotification::~GameNotification() = default;

void GameNotification::addToQueue(int charID, const std::string& name, int type,
                                  const std::string& data) {
  // Who wants to hear less of others still has to know what happens to themselves.
  const bool own = Character::current() && charID == player().id();
  if (Droskans::SAVE_STATE().reducedNotifications() && !own) return;
  const std::string text = textOf(type, shown(name), data);
  if (!text.empty()) tell(text);
}

void GameNotification::tell(const std::string& text) {
  setVisible(true);
  restY_.reset();
  keepClear();
  if (!watch_) watch_ = Timer::every(250, this, [this] { keepClear(); });
  queue_->insert({[this, text] { showNotification(text); },
                  text.size() * ANIMATION_DELAY + ANIMATION_SPEED + readingTime},
                 true);
}

void GameNotification::showNotification(const std::string& text) {
  TextField& field = child<TextField>("messageTxt");
  field.setWordWrap(true);
  field.setHtmlText(text);
  field.setHeight(field.textHeight());
  Util::fadeIn(&field, 0.5);
  animate(&child("strip"), 0.5,
          {.y = field.y() + field.height() / 2,
           .width = field.textWidth() + stripMargin,
           .height = field.height() + stripPadding});
}

// Its usual place below the top bar is where windows have their titles, so it makes way to the
// upper edge of the screen. Where that has a window's tabs or title, it goes to the lower one.
void GameNotification::keepClear() {
  const DisplayObject* front = DialogManager::getFrontDialog();
  if (restY_ && dynamic_cast<const LoadingWindow*>(front)) return;
  const Rect screen = Droskans::BOUNDS();
  const TextField& field = child<TextField>("messageTxt");
  double y = screen.y;
  if (const auto* window = dynamic_cast<const BasicWindow*>(front)) {
    const double title = window->y() - window->background().height() / 2 + titleGap;
    const bool above = !dynamic_cast<const BasicTabbedWindow*>(front) &&
                       title >= screen.y + edgeGap + field.height() + stripPadding / 2;
    y = above ? screen.y + edgeGap - field.y()
              : screen.bottom() - edgeGap - field.height() - field.y();
  }
  if (std::exchange(restY_, y) == y) return;
  Tween::stop(this);
  animate(this, 0.5, {.y = y, .alpha = 1});
}

void GameNotification::hide() {
  if (watch_) std::exchange(watch_, nullptr)->stop();
  Tween::stop(this);
  animate(this, 0.5, {.y = restY_.value_or(0) + OFFSET_Y, .alpha = 0},
          {.done = [this] { setVisible(false); }});
}
