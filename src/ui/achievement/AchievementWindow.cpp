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
    if (record.isComplete())
      showDone(achievement->getRankByID(record.rank()), "Achievement Complete");
    else if (const AchieveRankData* next = achievement->getRankByID(record.rank() + 1))
      showNext(*next, record.progress());
    else
      showDone(achievement->getRankByID(record.rank() - 1), "Progress: COMPLETE");
  }

 private:
  void show(const AchieveRankData* rank, const std::string& text, double progress) {
    Util::setCenteredHtml(child<TextField>("descTxt"), rank ? rank->desc : "");
    QuestParts::write(*this, "rankProgressTxt", text);
    QuestParts::showBar(child("progressBar"), progress);
  }

  void showDone(const AchieveRankData* rank, const char* text) { show(rank, text, 1); }

  void showNext(const AchieveRankData& rank, int progress) {
    show(&rank,
         "Progress: " + Util::numberFormat(progress) + " / " + Util::numberFormat(rank.amtNeeded),
         rank.amtNeeded > 0 ? double(progress) / rank.amtNeeded : 1);
    child("achievementComplete").setVisible(false);
    if (rank.rewards.empty()) return;
    const auto tile = make<ItemTileSmall>(rank.rewards.front());
    tile->loadAssets();
    tile->setViewable();
    Util::showIn(child("placeholderReward"), tile);
  }
};

}  // namespace

AchievementWindow::AchievementWindow()
    : QuestWindowContent("AchievementWindow", AchievementTile::HEIGHT) {}

void AchievementWindow::createTiles() {
  Achievements::List records = player().achievements()->allCurrentAchieves();
  std::erase_if(records, [](const auto& record) { return !record->achievementRef(); });
  std::ranges::stable_sort(records, {}, &AchievementData::viewID);
  list().setEmptyText("Your achievements will be shown here.");
  list().setRows(int(records.size()),
                 [records](int i) { return make<AchievementTile>(*records[i]); });
}
