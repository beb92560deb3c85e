#include "ui/guild/GuildProgressBars.h"

#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/guild/GuildReputationBook.h"
#include "runtime/art/Art.h"
#include "runtime/display/TextField.h"
#include "ui/utility/ProgressBar.h"
#include "utility/Format.h"

namespace {
const bool registered =
    (Art::define<GuildBuildingProgressBar>("GuildBuildingProgressBar"),
     Art::define<GuildReputationProgressBar>("GuildReputationProgressBar"), true);
}  // namespace

GuildLevelBar::GuildLevelBar(const char* symbol, std::string prefix, Color color)
    : prefix_(std::move(prefix)) {
  Art::fill(*this, symbol);
  bar_ = &ProgressBar::in(child("placeholderBar"), color, 0);
}

void GuildLevelBar::show(int level, double progress, double needed) {
  const bool goesOn = needed > 0;
  child<TextField>(prefix_ + "LevelText").setText("LVL " + std::to_string(level));
  child<TextField>(prefix_ + "ExpText")
      .setText(goesOn ? Util::numberFormat(progress) + " / " + Util::numberFormat(needed) : "MAX");
  bar_->setProgress(goesOn ? progress / needed : 1);
}

void GuildLevelBar::clear() { bar_->setProgress(0); }

GuildBuildingProgressBar::GuildBuildingProgressBar()
    : GuildLevelBar("GuildBuildingProgressBar", "building", 0x3D9BF2) {}

void GuildBuildingProgressBar::setGuildBuildingData(const GuildBuildingData* building) {
  if (!building) return clear();
  const GuildBuildingRef& ref = *building->ref();
  const int level = building->level();
  show(level, building->resources() - ref.resourcesFor(level), ref.resourcesWithin(level));
}

GuildReputationProgressBar::GuildReputationProgressBar()
    : GuildLevelBar("GuildReputationProgressBar", "reputation", 0x6CC934) {}

void GuildReputationProgressBar::setGuildPlayerData(
    const std::shared_ptr<GuildPlayerData>& member) {
  if (!member) return clear();
  const GuildReputationRef& table = *GuildReputationBook::repRef();
  const int level = table.getRepLevelForResources(member->resourcesDonated);
  const double low = table.getResourcesNeededForLevel(level);
  show(level, member->resourcesDonated - low, table.getResourcesNeededForLevel(level + 1) - low);
}
