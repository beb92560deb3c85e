/*
 * Handles the message that reports a reward for an achievement: its items are credited, the
 * achievement is submitted to GameCenter, and a popup is handed to the menu. The class is
 * invisible to other files, so the constant at the end registers it with MenuPushes.
 */
#include "dalcs/AchievementDALC.h"
#include "model/achievements/Achievements.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/gamecenter/GameCenter.h"
#include "ui/achievement/RevampedAchievementCompletePopup.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuPushes.h"

namespace {

class AchievementPushes : public MenuPushes {
 public:
  explicit AchievementPushes(MenuScreen& menu);

 private:
  void onAchieveReward(Message message);
};

AchievementPushes::AchievementPushes(MenuScreen& menu) : MenuPushes(menu) {
  take<AchievementDALC>(AchievementDALCEvent::GET_REWARD, &AchievementPushes::onAchieveReward);
}

void AchievementPushes::onAchieveReward(Message message) {
  const ItemList items = creditReward(message);
  const Ref<AchievementData> achievement = AchievementData::fromEsObject(message);
  // The items have been credited by now, so an achievement without a reference record only goes
  // without submission and popup.
  if (!achievement->achievementRef()) return;

  GameCenter::submitAchievement(*achievement);
  announce(menu_, [achievement, items] {
    constexpr bool autoClose = false;
    return make<RevampedAchievementCompletePopup>(*achievement, items, autoClose);
  });
}

const bool registered = MenuPushes::add<AchievementPushes>();

}  // namespace
