#include "ui/game/GameNotification.h"

#include <cmath>

#include "Droskans.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/ItemBook.h"
#include "model/item/ItemRef.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Markup.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "utility/ForeignText.h"
#include "utility/Format.h"
#include "utility/Markup.h"

namespace {

// A notice shows for so many milliseconds, and for so many more for each character.
constexpr double READING_TIME = 10'400, TIME_FOR_CHARACTER = 30, GLANCE = 3000;
constexpr double QUICK_READING = 50;        // for each character, when another one can't wait
constexpr double FRESH_TIME = 30'000;       // what others did is news for so long
constexpr double margin = 24, padding = 3;  // of the strip around the text
constexpr double fading = 16;               // at the strip's ends, where it hides nothing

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

// Whoever has done it, it has happened to the player, who has to know at once.
bool isAboutPlayer(int type) {
  using N = GameNotification;
  return (type >= N::TYPE_PVP_AI_EVENT_WIN && type <= N::TYPE_GUILD_INVITED) ||
         type == N::TYPE_GUILD_RANK_CHANGED;
}

bool isAboutOthers(int type) {
  using N = GameNotification;
  return type == N::TYPE_FRIEND_LOGIN || type == N::TYPE_ITEM_OBTAIN ||
         type == N::TYPE_PVE_EVENT_HIGHEST;
}

}  // namespace

GameNotification::GameNotification() {
  Art::fill(*this, "GameNotification");
  Util::setInput(this, false);
  setVisible(false);
}

void GameNotification::addToQueue(int charID, const std::string& name, int type,
                                  const std::string& data) {
  const bool urgent = isAboutPlayer(type) || type == TYPE_GLOBAL_MESSAGE;
  const bool own = urgent || (Character::current() && charID == player().id());
  // Who wants to hear less of others still has to know of a restart, and what happens to
  // themselves.
  if (Droskans::SAVE_STATE().reducedNotifications() && !own) return;
  const std::string text = textOf(type, shown(name), data);
  const bool passing = isAboutOthers(type) && !own;
  const bool isBlank = Util::trimSpacing(Util::stripHTML(text)).empty();
  if (!isBlank) add({text, urgent, passing ? Loop::now() + FRESH_TIME : INFINITY});
}

void GameNotification::tell(const std::string& text) { add({text, true, INFINITY}); }

void GameNotification::add(Notice notice) {
  auto place = notices_.end();
  if (notice.urgent)
    place = std::find_if(notices_.begin() + (keptRoom().empty() ? 0 : 1), notices_.end(),
                         [](const Notice& each) { return !each.urgent; });
  const bool isFirst = place == notices_.begin();
  notices_.insert(place, std::move(notice));
  if (!isFirst) return;
  timeLeft_ = 0;
  seekRoom();
}

bool GameNotification::writeNext() {
  std::erase_if(notices_, [](const Notice& notice) { return notice.until < Loop::now(); });
  if (notices_.empty()) return false;
  const std::string& text = notices_.front().text;
  TextField& field = child<TextField>("messageTxt");
  field.setHtmlText(text);
  field.setSize(field.textWidth(), field.textHeight());
  timeLeft_ = text.size() * TIME_FOR_CHARACTER + READING_TIME;
  timeToRead_ = std::min(timeLeft_, GLANCE + field.length() * QUICK_READING);
  return true;
}

void GameNotification::stay(double milliseconds) {
  timeLeft_ -= milliseconds;
  timeToRead_ -= milliseconds;
  const bool isAwaited = notices_.size() > 1 && notices_[1].urgent;
  if ((isAwaited ? timeToRead_ : timeLeft_) > 0) return;
  notices_.pop_front();
  timeLeft_ = 0;
  notices_.empty() ? rest() : stepAside(0.3);
}

std::optional<Rect> GameNotification::settle(const FreeRoom& room) {
  const bool isOver = timeLeft_ <= 0 || notices_.front().until < Loop::now();
  if (isOver && !writeNext()) {
    rest();
    return {};
  }
  const TextField& field = child<TextField>("messageTxt");
  std::optional<Rect> place;
  const auto widths = [&](const auto& find) {
    for (double widest : {700, 420, 250}) {
      if (place) return;
      shownWidth_ = std::min(widest, field.width());
      place = find(shownWidth_ + 2 * margin);
    }
  };
  for (bool anywhere : {false, true})
    widths([&](double width) {
      return room.findForSign(width, field.height() + 2 * padding, anywhere);
    });
  // There the strip's rim lies outside the screen.
  if (isUrgent()) widths([&](double width) { return room.findOnEdge(width, field.height()); });
  if (place) setPosition(place->center());
  return place;
}

// A text that is longer than its strip runs through it.
void GameNotification::enter() {
  // It may come back for its last moment.
  timeLeft_ = std::max(timeLeft_, GLANCE);
  timeToRead_ = std::max(timeToRead_, GLANCE);
  TextField& field = child<TextField>("messageTxt");
  child("strip").setSize(shownWidth_ + 2 * (margin + fading), field.height() + 2 * padding);
  const auto showFrom = [&field, width = shownWidth_](double x) {
    field.setClip(Rect{x, 0, width, field.height()});
    field.setPosition(-x - width / 2, -field.height() / 2);
  };
  showFrom(0);
  Tween::stop(&field);
  const double still = 2, seconds = timeToRead_ / 1000 - 2 * still;
  if (field.width() > shownWidth_ && seconds > 0)
    Tween::value(&field, 0, field.width() - shownWidth_, seconds, showFrom,
                 {.delay = still, .ease = ease::linear});
  Util::fadeIn(this, 0.5);
}
