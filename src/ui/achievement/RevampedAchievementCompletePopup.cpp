/*
 * Fills the celebration popup for a rank that was just reached, with the achievement's picture and
 * name, the rank's description and the rewards received. Everything is read from the record during
 * construction, and fadeIn() comes last, when the content is complete.
 */
#include "ui/achievement/RevampedAchievementCompletePopup.h"

#include "model/achievements/AchievementBook.h"
#include "model/achievements/Achievements.h"
#include "model/app/AppInfo.h"
#include "ui/job/QuestParts.h"
#include "ui/social/SocialUtil.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"

RevampedAchievementCompletePopup::RevampedAchievementCompletePopup(const AchievementData& record,
                                                                   const ItemList& rewards,
                                                                   bool autoClose)
    : Celebration("RevampedAchievementCompletePopup") {
  const Record<AchievementRef> achievement = record.achievementRef();
  // May be null, in which case the description stays empty.
  const AchieveRankData* rank = achievement->getRankByID(record.rank());
  Util::showPicture(child("placeholderAchievementThumbnail"), achievement->thumbnail());
  QuestParts::write(*this, "achievementNameText", achievement->name());
  QuestParts::write(*this, "achievementDescText", rank ? rank->desc : "");
  QuestParts::showRewards(child("placeholderReward"), rewards, {.centered = true});
  Util::disableInput(&child("placeholderReward"));

  child("facebookShareBtn").setVisible(AppInfo::canFacebookShare());
  // The id is copied because the record is only a reference and may be gone by the time of the
  // click. Stopping the click keeps it from also closing the popup.
  Util::onClick(child("facebookShareBtn"), this, [id = record.id()](Event& click) {
    click.stop();
    SocialUtil::postToFacebookFeedRequest(SocialBook::lookupByEvent("achievementcomplete"), id);
  });

  fadeIn(autoClose);
}
