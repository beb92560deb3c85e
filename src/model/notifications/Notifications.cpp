#include "model/notifications/Notifications.h"

#include "Droskans.h"
#include "extensions/DroskansNative.h"
#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/character/Character.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Numbers.h"

namespace {

// A notification that asks the player to come back.
struct Reminder {
  std::string title, message;
  double seconds = 0;  // delay
};

// Returns the reminders for players who stay away, whatever they did in the game.
std::vector<Reminder> retentionReminders() {
  constexpr const char* messages[] = {"Brollan City needs your help Ulvarch!",
                                      "Z.E.M.B.O HQ calling for assistance!",
                                      "Ulvarch are you alright? We still need your help!"};
  std::vector<Reminder> reminders;
  for (int seconds : VariableBook::notificationRetentionSeconds()) {
    const std::size_t index = reminders.size();
    // The game data may contain more delays than there are messages.
    const char* message = index < std::size(messages) ? messages[index] : "";
    reminders.push_back({"", message, double(seconds)});
  }
  return reminders;
}

Reminder energyReminder(double seconds = 0) {
  return {"Energy full", "Come back meow, your Energy is full!", seconds};
}

Reminder freeBagReminder(double seconds = 0) {
  return {"Recruitment ready", "Ulvarch your free recruitment is ready!", seconds};
}

double secondsToFullEnergy(const Character& player) {
  const double secondsPerPoint = VariableBook::energyCooldown() / 1000.0;
  const double pointsAfterNext = double(VariableBook::energyMax()) - player.energy() - 1;
  return pointsAfterNext * secondsPerPoint + player.energySeconds();
}

// Returns the seconds until the next day with a free bag, even if one is free today.
double secondsToFreeBag(const BundleRef& bag) {
  return (bag.nextFreeDate() - ServerPlugin::getDate()) / 1000;
}

// Returns the reminders that the player's settings allow.
std::vector<Reminder> allowedReminders() {
  std::vector<Reminder> reminders = retentionReminders();
  const SaveState& settings = Droskans::SAVE_STATE();

  const Character* player = Character::current();
  const bool energyRefills = player && player->energySeconds() > 0;
  if (settings.notificationEnergy() && energyRefills)
    reminders.push_back(energyReminder(secondsToFullEnergy(*player)));

  const Record<BundleRef> bag = BundleBook::lookup(VariableBook::notificationBundleID());
  if (settings.notificationFreeBag() && bag)
    reminders.push_back(freeBagReminder(secondsToFreeBag(*bag)));
  return reminders;
}

// Returns as many reminders as can be scheduled, whatever the player's settings are.
std::vector<Reminder> possibleReminders() {
  std::vector<Reminder> reminders = retentionReminders();
  reminders.push_back(energyReminder());
  reminders.push_back(freeBagReminder());
  return reminders;
}

}  // namespace

void Notifications::init() { openedOrLeftAt_ = Loop::now(); }

void Notifications::sendLocal() {
  const bool wasJustOpened = Loop::now() - openedOrLeftAt_ < ACTIVE_DELAY * 1000;
  if (!AppInfo::isMobile() || wasJustOpened) return;
  openedOrLeftAt_ = Loop::now();

  const std::vector<Reminder> reminders = allowedReminders();
  for (int id = 0; id < std::ssize(reminders); ++id) {
    const auto& [title, message, seconds] = reminders[id];
    if (seconds >= TIME_LIMIT)
      DroskansNative::instance().setNotification(title, message, toInt(seconds), id);
  }
  GameAnalytics::track(GameAnalyticsEventIDs::NOTIFICATION_SENT,
                       {{"notificationId", 0}, {"notificationName", "Local notification group"}});
}

// Removes the reminders that are still scheduled. Phones find them by their ids alone, so it
// doesn't matter whether the texts are the same.
void Notifications::removeLocal() {
  if (!AppInfo::isMobile()) return;
  openedOrLeftAt_ = Loop::now();

  const std::vector<Reminder> all = possibleReminders();
  for (int id = 0; id < std::ssize(all); ++id)
    DroskansNative::instance().removeNotification(all[id].title, all[id].message, id);
}
