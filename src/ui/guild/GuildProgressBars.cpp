/*
 * Fills progress bars with a level, the amount gained within it and the amount it takes to
 * complete it. Each public setter turns a running total into amounts counted from the start of the
 * level and hands them to the shared base, which writes the texts and moves the bar. A null record
 * empties the bar instead.
 */
#include "ui/guild/GuildProgressBars.h"

#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/guild/GuildReputationBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/AtStartup.h"
#include "runtime/display/TextField.h"
#include "ui/utility/ProgressBar.h"
#include "utility/Format.h"

namespace {
const AtStartup registration([] {
  Art::define<GuildBuildingProgressBar>("GuildBuildingProgressBar");
  Art::define<GuildReputationProgressBar>("GuildReputationProgressBar");
});
}  // namespace

GuildLevelBar::GuildLevelBar(const char* symbol, std::string prefix, Color color)
    : prefix_(std::move(prefix)) {
  // The artwork has to be in place first, because the bar is built on its "placeholderBar" child.
  Art::fill(*this, symbol);
  bar_ = &ProgressBar::in(child("placeholderBar"), color, 0);
}

void GuildLevelBar::show(int level, double progress, double needed) {
  child<TextField>(prefix_ + "LevelText").setText("LVL " + std::to_string(level));
  TextField& amounts = child<TextField>(prefix_ + "ExpText");

  const bool hasNextLevel = needed > 0;  // false if `needed` is not a number
  if (hasNextLevel) {
    amounts.setText(Util::numberFormat(progress) + " / " + Util::numberFormat(needed));
    // With 150 of 600, the bar is a quarter full. The check above keeps a zero out of this
    // division.
    bar_->setProgress(progress / needed);
  } else {
    amounts.setText("MAX");
    bar_->setProgress(1);
  }
}

// Only the bar is reset; the texts keep what they last showed.
void GuildLevelBar::clear() { bar_->setProgress(0); }

GuildBuildingProgressBar::GuildBuildingProgressBar()
    : GuildLevelBar("GuildBuildingProgressBar", "building", 0x3D9BF2) {}

void GuildBuildingProgressBar::setGuildBuildingData(const GuildBuildingData* building) {
  if (!building) {
    clear();
    return;
  }

  const GuildBuildingRef& ref = *building->ref();
  const int level = building->level();
  // With 700 resources at a level that starts at 500, the progress is 200.
  const double progress = building->resources() - ref.resourcesFor(level);
  show(level, progress, ref.resourcesWithin(level));
}

GuildReputationProgressBar::GuildReputationProgressBar()
    : GuildLevelBar("GuildReputationProgressBar", "reputation", 0x6CC934) {}

void GuildReputationProgressBar::setGuildPlayerData(
    const std::shared_ptr<GuildPlayerData>& member) {
  if (!member) {
    clear();
    return;
  }

  const GuildReputationRef& reputation = *GuildReputationBook::repRef();
  const int level = reputation.getRepLevelForResources(member->resourcesDonated);
  const double start = reputation.getResourcesNeededForLevel(level);
  const double end = reputation.getResourcesNeededForLevel(level + 1);
  // For a level from 1000 to 1500, a donation of 1200 shows as 200 of 500. If `end` is not a
  // number, neither is the difference, and show() writes "MAX".
  show(level, member->resourcesDonated - start, end - start);
}
