#include "ui/game/GameNotification.h"

#include <algorithm>

#include "Droskans.h"
#include "model/item/ItemBook.h"
#include "model/item/ItemRef.h"
#include "model/utility/Queue.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Markup.h"
#include "runtime/display/Motion.h"
#include "runtime/display/TextField.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "utility/Format.h"
#include "utility/UntrustedText.h"

namespace {

// A notice is shown for ANIMATION_DELAY seconds per character plus ANIMATION_SPEED and
// READING_TIME.
constexpr double ANIMATION_DELAY = 0.03, ANIMATION_SPEED = 0.9, READING_TIME = 9.5;
constexpr double OFFSET_Y = -15;  // position while hidden
constexpr double margin = 16;     // minimum space on both sides of the text

std::string green(const std::string& text) { return colored(text, "00FF00"); }

std::string escapedName(const std::string& name) { return Util::escapeHTML(Util::plainName(name)); }

// Returns the item for text such as "12,3", which contains its id and type. Null if there is none.
Record<ItemRef> itemOf(std::string_view data) {
  const std::size_t comma = data.find(',');
  if (comma == data.npos) return nullptr;
  return ItemBook::lookup(toInt(data.substr(0, comma)), toInt(data.substr(comma + 1)));
}

// Returns the text of a notice, or an empty string if its item is unknown. `name` is the player,
// guild or rank that the notice is about. `data` depends on the type: points, an item, a guild or a
// whole message.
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
      return who + "has lost to you in the Gauntlet. " + green("+" + points) + " Points.";
    case N::TYPE_PVP_AI_EVENT_LOSE:
      return who + "has defeated you in the Gauntlet. " + colored("-" + points, "FF0000") +
             " Points.";
    case N::TYPE_GUILD_ADDED:
      return "You are now a member of the League " + green(name) + "!";
    case N::TYPE_GUILD_REMOVED:
      return "You are no longer a member of the League " + green(name) + "!";
    case N::TYPE_GUILD_INVITED:
      return "You have been invited to the League " + green(escapedName(data)) + "!";
    case N::TYPE_GLOBAL_MESSAGE:
      return data;
    case N::TYPE_PVE_EVENT_HIGHEST:
      return who + "now has the highest Gauntlet run with " +
             colored(Util::numberFormat(toInt(data)), "FFFF00") + " points!";
    case N::TYPE_GUILD_RANK_CHANGED:
      return "Your League rank is now " + name;
    default:  // other types only show the name
      return who;
  }
}

// Scrolls a text to its end within the given time. `room` is the width in which the text is
// visible, centred on the origin of its parent.
void scrollToEnd(TextField& field, double room, double seconds) {
  constexpr double rest = 2;  // seconds without movement at the beginning and the end
  const double right = room / 2;
  animate(&field, seconds - 2 * rest, {.x = right - field.width()},
          {.delay = rest, .ease = ease::linear});
}

}  // namespace

GameNotification::GameNotification() : queue_(make<Queue>()) {
  Art::fill(*this, "GameNotification");
  Util::disableInput(this);
  setPosition(Droskans::DEFAULT_CENTER.x, OFFSET_Y);
  Util::anchor(this, Util::POSITION_TOP_CENTER);
  setAlpha(0);
  setVisible(false);
  queue_->on(event::complete, this, &GameNotification::hide);
}

GameNotification::~GameNotification() = default;

void GameNotification::addToQueue(int /*charID*/, const std::string& name, int type,
                                  const std::string& data) {
  if (Droskans::SAVE_STATE().reducedNotifications()) return;
  const std::string text = textOf(type, escapedName(name), data);
  if (text.empty()) return;

  setVisible(true);
  Tween::stop(this);
  animate(this, 0.5, {.y = 0, .alpha = 1});

  const double seconds =
      Util::countCharacters(text) * ANIMATION_DELAY + ANIMATION_SPEED + READING_TIME;
  queue_->insert({[=, this] { showNotification(text, seconds); }, seconds});
  queue_->startMovement();
}

// Shows a notice, and scrolls it if it is wider than the screen. `seconds` is at least
// READING_TIME.
void GameNotification::showNotification(const std::string& text, double seconds) {
  auto& field = child<TextField>("messageTxt");
  field.setHtmlText(text);
  field.setWidth(field.textWidth());

  const double widest = Droskans::BOUNDS().width - 2 * margin;
  const double room = std::min(field.width(), widest);
  field.setX(-room / 2);
  Util::fadeIn(&field, 0.3);
  if (field.width() > room) scrollToEnd(field, room, seconds);

  constexpr double fadingEdges = 200;  // the ends of the strip are transparent
  animate(&child("strip"), 0.5, {.width = room + fadingEdges});
}

void GameNotification::hide() {
  Tween::stop(this);
  animate(this, 0.5, {.y = OFFSET_Y, .alpha = 0}, {.done = [this] { setVisible(false); }});
}
