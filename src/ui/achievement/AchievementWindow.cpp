/*
 * Fills the achievements tab with one tile per achievement. createTiles() filters and sorts the
 * player's records and gives the row list a function that builds the tile for an index. Each tile
 * chooses between a view of the next rank with its progress and a view with a full bar, and both
 * end in showRank().
 */
#include "ui/achievement/AchievementWindow.h"

#include <algorithm>

#include "model/achievements/AchievementBook.h"
#include "model/achievements/Achievements.h"
#include "model/character/CurrentPlayer.h"
#include "runtime/art/Art.h"
#include "ui/item/ItemTile.h"
#include "ui/job/QuestParts.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

class AchievementTile : public GameSprite {
 public:
  static constexpr double HEIGHT = 80;

  explicit AchievementTile(const AchievementData& record) {
    Art::fill(*this, "AchievementTile");
    const Record<AchievementRef> achievement = record.achievementRef();
    QuestParts::write(*this, "titleTxt", achievement->name());
    Util::showPicture(child("placeholderIcon"), achievement->thumbnail());

    // Null if there is no higher rank. A record at rank 2 that isn't complete looks up rank 3 and
    // shows that rank's description, progress and reward.
    const AchieveRankData* next = achievement->getRankByID(record.rank() + 1);
    if (record.isComplete())
      showReached(achievement->getRankByID(record.rank()), "Achievement Complete");
    else if (next)
      showNext(*next, record.progress());
    else
      showReached(achievement->getRankByID(record.rank() - 1), "Progress: COMPLETE");
  }

 private:
  // `rank` may be null.
  void showReached(const AchieveRankData* rank, const char* text) {
    constexpr double fullBar = 1;
    showRank(rank ? rank->desc : "", text, fullBar);
  }

  void showNext(const AchieveRankData& rank, int progress) {
    const std::string text =
        "Progress: " + Util::numberFormat(progress) + " / " + Util::numberFormat(rank.amtNeeded);
    // The cast prevents integer division, which would give 0 until the goal is reached: 30 of 120
    // gives 0.25. A rank that needs nothing counts as full, which also avoids dividing by zero.
    const double share = rank.amtNeeded > 0 ? double(progress) / rank.amtNeeded : 1;
    showRank(rank.desc, text, share);
    child("achievementComplete").setVisible(false);
    // The tile has room for one reward, so further rewards of the rank don't appear.
    if (!rank.rewards.empty()) showReward(rank.rewards.front());
  }

  void showRank(const std::string& description, const std::string& text, double progress) {
    Util::setCenteredHtml(child<TextField>("descTxt"), description);
    QuestParts::write(*this, "rankProgressTxt", text);
    QuestParts::showBar(child("progressBar"), progress);
  }

  void showReward(const Ref<ItemData>& reward) {
    const auto tile = make<ItemTileSmall>(reward);
    tile->loadAssets();
    tile->setViewable();
    Util::showIn(child("placeholderReward"), tile);
  }
};

}  // namespace

AchievementWindow::AchievementWindow()
    : QuestWindowContent("AchievementWindow", AchievementTile::HEIGHT) {}

void AchievementWindow::createTiles() {
  Achievements::List records;
  // The tile's constructor uses the reference record without a check, so records that have none
  // must be dropped here.
  for (const Ref<AchievementData>& record : player().achievements()->allCurrentAchieves())
    if (record->achievementRef()) records.push_back(record);
  // Records with the same view ID keep the order in which the player's list has them.
  std::ranges::stable_sort(records, {}, &AchievementData::viewID);

  list().setEmptyText("Your achievements will be shown here.");
  list().setRows(int(records.size()),
                 [records](int i) { return make<AchievementTile>(*records[i]); });
}
