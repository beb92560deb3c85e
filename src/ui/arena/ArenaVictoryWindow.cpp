#include "ui/arena/ArenaVictoryWindow.h"

#include "model/arena/ArenaVictoryData.h"
#include "runtime/art/Art.h"
#include "ui/arena/CurrentArenaInfoPanel.h"
#include "ui/battle/victory/VictoryTween.h"
#include "ui/event/EventReward.h"
#include "ui/leaderboard/LeaderboardTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

ArenaVictoryWindow::ArenaVictoryWindow(const ArenaVictoryData& victory) {
  Art::fill(*this, "ArenaVictoryWindow");
  standAtCenter();
  addBG();
  Util::usePlaceHolderPosition(
      &child("placeholderBanner"),
      make<VictoryTween>(VictoryBanner{.hasStars = false, .animated = false}));
  Util::onClick(child("nextBtn"), this, [this] { remove(); });

  const double delay = showStanding(victory);
  const int points = victory.getNewPoints();
  Util::setFittedText(child<TextField>("gainTxt"),
                      "+" + Util::numberFormat(double(points) - victory.getCurrentPoints()));
  Util::zoomIn(&child("trophy"));

  const EventRewardRef* tier = victory.getNewEventRewardRef();
  child<TextField>("qualificationTxt")
      .setText(tier ? "Next Rewards Qualification:" : "Earn more points to increase your ranking");
  if (!tier) {
    const int ofGuild = victory.getNewGuildPoints(), rank = victory.getNewRank();
    Util::showNew<EventLeaderboardTile>(child("placeholderRank"),
                                        ofGuild < 0 ? LeaderboardData::ofPlayer(points, rank)
                                                    : LeaderboardData::ofGuild(ofGuild, rank),
                                        true, false, ofGuild >= 0);
    return;
  }
  showRewards(child("placeholderItems"), tier->items);
  auto& bar =
      RevampedGuildRaidHealthBar::in(child("placeholderProgressBar"), victory.getNewNextPoints(),
                                     victory.getCurrentPoints(), {.usePercent = true});
  bar.setCustomColors(Util::LIGHT_GREEN, Util::GREEN);
  bar.tweenToValue(points, {}, delay);
}

double ArenaVictoryWindow::showStanding(const ArenaVictoryData& victory) {
  auto& panel = Util::showNew<CurrentArenaInfoPanel>(
      child("placeholderInfo"), victory.getCurrentWinStreak(), victory.getCurrentMultiplier(),
      victory.getCurrentPoints(), victory.getCurrentNextPoints());
  double delay = 0.5;
  const auto change = [&](auto before, auto after, auto setNew) {
    if (before == after) return;
    (panel.*setNew)(after, delay);
    delay += 0.1;
  };
  using Panel = CurrentArenaInfoPanel;
  change(victory.getCurrentWinStreak(), victory.getNewWinStreak(), &Panel::setNewWinStreak);
  change(victory.getCurrentMultiplier(), victory.getNewMultiplier(), &Panel::setNewMultiplier);
  change(victory.getCurrentPoints(), victory.getNewPoints(), &Panel::setNewCurrent);
  change(victory.getCurrentNextPoints(), victory.getNewNextPoints(), &Panel::setNewNext);
  return delay;
}
