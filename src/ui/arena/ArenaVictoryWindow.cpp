/*
 * Shows the outcome of an arena victory by moving from the old standing to the new one. The
 * getCurrent...() values are those before the battle, and the getNew...() values those after it.
 * The constructor first calls animateStanding(), which staggers the changes in the info panel and
 * returns the delay at which the next animation may start. If there is a next reward,
 * showProgress() uses that delay for its bar; otherwise showRank() shows a leaderboard row.
 */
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

  const double delay = animateStanding(victory);
  // One operand is converted to double first, so the subtraction isn't done in int and can't
  // overflow. Going from 1200 to 1350 points gives a gain of 150.
  const double gain = double(victory.getNewPoints()) - victory.getCurrentPoints();
  Util::setFittedText(child<TextField>("gainTxt"), "+" + Util::numberFormat(gain));
  Util::zoomIn(&child("trophy"));

  // Without a next reward there is no goal to measure progress against, so the rank takes its
  // place.
  if (const EventRewardRef* nextReward = victory.getNewEventRewardRef())
    showProgress(victory, *nextReward, delay);
  else
    showRank(victory);
}

// Shows the next reward, and a bar with the progress towards it.
void ArenaVictoryWindow::showProgress(const ArenaVictoryData& victory,
                                      const EventRewardRef& nextReward, double delay) {
  child<TextField>("qualificationTxt").setText("Next Rewards Qualification:");
  showRewards(child("placeholderItems"), nextReward.items);

  // The bar uses the new goal for both ends of its movement. With 900 old points, 1000 new ones
  // and a goal of 2000, it goes from 45% to 50%.
  const int goal = victory.getNewNextPoints();
  auto& bar = RevampedGuildRaidHealthBar::in(child("placeholderProgressBar"), goal,
                                             victory.getCurrentPoints(), {.usePercent = true});
  bar.setCustomColors(Util::LIGHT_GREEN, Util::GREEN);
  const std::function<void()> whenDone;  // nothing follows
  bar.tweenToValue(victory.getNewPoints(), whenDone, delay);
}

void ArenaVictoryWindow::showRank(const ArenaVictoryData& victory) {
  child<TextField>("qualificationTxt").setText("Earn more points to increase your ranking");
  const int rank = victory.getNewRank();
  const int guildPoints = victory.getNewGuildPoints();
  // A guild arena with 0 points still counts as one; only a negative number selects the player's
  // own row.
  const bool ranksGuilds = guildPoints >= 0;  // only guild arenas have them
  const LeaderboardData row = ranksGuilds ? LeaderboardData::ofGuild(guildPoints, rank)
                                          : LeaderboardData::ofPlayer(victory.getNewPoints(), rank);
  Util::showNew<EventLeaderboardTile>(
      child("placeholderRank"), row,
      EventLeaderboardTileOptions{.highlighted = true, .isGuild = ranksGuilds});
}

// Animates the values that have changed, one after another. Returns the delay for the next
// animation, in seconds.
double ArenaVictoryWindow::animateStanding(const ArenaVictoryData& victory) {
  const int oldStreak = victory.getCurrentWinStreak(), streak = victory.getNewWinStreak();
  const double oldMultiplier = victory.getCurrentMultiplier();
  const double multiplier = victory.getNewMultiplier();
  const int oldPoints = victory.getCurrentPoints(), points = victory.getNewPoints();
  const int oldGoal = victory.getCurrentNextPoints(), goal = victory.getNewNextPoints();
  // The panel starts with the old values, so that the player can see each of them change.
  auto& panel = Util::showNew<CurrentArenaInfoPanel>(child("placeholderInfo"), oldStreak,
                                                     oldMultiplier, oldPoints, oldGoal);

  constexpr double interval = 0.1;
  // Only a changed value takes up a time slot. If just the streak and the points differ, the
  // streak changes after 0.5 s, the points after 0.6 s, and 0.7 is returned. If nothing differs,
  // the result is 0.5.
  double delay = 0.5;
  if (streak != oldStreak) {
    panel.setNewWinStreak(streak, delay);
    delay += interval;
  }
  if (multiplier != oldMultiplier) {
    panel.setNewMultiplier(multiplier, delay);
    delay += interval;
  }
  if (points != oldPoints) {
    panel.setNewCurrent(points, delay);
    delay += interval;
  }
  if (goal != oldGoal) {
    panel.setNewNext(goal, delay);
    delay += interval;
  }
  return delay;
}
