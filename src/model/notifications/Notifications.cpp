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

struct Reminder {
  const char *title, *message;
};

constexpr Reminder energy{"Energy full", "Come back meow, your Energy is full!"};
constexpr Reminder freeBag{"Recruitment ready", "Ulvarch your free recruitment is ready!"};

Reminder retention(std::size_t index) {
  constexpr const char* messages[] = {"Brollan City needs your help Ulvarch!",
                                      "Z.E.M.B.O HQ calling for assistance!",
                                      "Ulvarch are you alright? We still need your help!"};
  return {"", index < std::size(messages) ? messages[index] : ""};
}

double secondsToFullEnergy(const Character& player) {
  const double secondsPerPoint = VariableBook::energyCooldown() / 1000.0;
  const double pointsAfterNext = double(VariableBook::energyMax()) - player.energy() - 1;
  return pointsAfterNext * secondsPerPoint + player.energySeconds();
}

}  // namespace

void Notifications::init() { last_ = Loop::now(); }

void Notifications::sendLocal() {
  if (!AppInfo::isMobile() || Loop::now() - last_ < ACTIVE_DELAY * 1000) return;
  last_ = Loop::now();
  int id = 0;
  const auto offer = [&](const Reminder& reminder, double seconds) {
    if (seconds >= TIME_LIMIT)
      DroskansNative::instance().setNotification(reminder.title, reminder.message, toInt(seconds),
                                                 id);
    ++id;
  };
  for (int seconds : VariableBook::notificationRetentionSeconds()) offer(retention(id), seconds);

  const SaveState& settings = Droskans::SAVE_STATE();
  const Character* player = Character::current();
  if (settings.notificationEnergy() && player && player->energySeconds() > 0)
    offer(energy, secondsToFullEnergy(*player));
  const Record<BundleRef> bag = BundleBook::lookup(VariableBook::notificationBundleID());
  if (settings.notificationFreeBag() && bag)
    offer(freeBag, (bag->nextFreeDate() - ServerPlugin::getDate()) / 1000);

  GameAnalytics::track(GameAnalyticsEventIDs::NOTIFICATION_SENT,
                       {{"notificationId", 0}, {"notificationName", "Local notification group"}});
}

// Removes the reminders that are still scheduled.
void Notifications::removeLocal() {
  if (!AppInfo::isMobile()) return;
  last_ = Loop::now();
  int id = 0;
  const auto cancel = [&](const Reminder& reminder) {
    DroskansNative::instance().removeNotification(reminder.title, reminder.message, id++);
  };
  while (id < std::ssize(VariableBook::notificationRetentionSeconds())) cancel(retention(id));
  cancel(energy);
  cancel(freeBag);
}
