/*
 * Collects an event's reward tiers and shows them in one or two tabs below the player's own
 * result. The constructor chooses the tabs by checking which tables contain tiers, and setTab()
 * creates panels on demand through createPanel(). The tiers come from rankTiersFor() or
 * pointTiers() with the player's own already marked, and EventRewardsPanel scrolls to the last
 * marked one.
 */
#include "ui/event/EventRewardsWindow.h"

#include "runtime/art/Art.h"
#include "ui/event/EventReward.h"
#include "ui/leaderboard/LeaderboardTile.h"
#include "ui/utility/Clicks.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

bool hasTiers(const std::optional<EventRewards>& table) {
  return table && !table->rewards().empty();
}

std::string placesOfTier(const EventRewardRef& tier) {
  return "Rank " + placesOf(tier, [](int place) { return Util::numberFormat(place); });
}

std::vector<RewardTier> rankTiersFor(const EventRef& event, const EventPlayerInfo& standing) {
  if (!standing.isPercent) return rankTiers(event, standing.rank, 0, placesOfTier);

  // Players who haven't fought yet have a percentile above 100.
  const int percentile = standing.rank <= 100 ? standing.rank : 0;
  return rankTiers(event, 0, percentile, placesOfTier);
}

// Requires an event with a table of point rewards. The window keeps this rule, since it opens the
// points tab only if that table has tiers.
std::vector<RewardTier> pointTiers(const EventRef& event, int points) {
  std::vector<RewardTier> tiers;
  for (const EventRewardRef& tier : event.pointRewards()->rewards()) {
    // A negative minimum appears as "0 Points".
    const std::string label = Util::numberFormat(std::max(tier.min, 0)) + " Points";
    tiers.push_back({label, tier.items, tier.holds(points)});
  }
  return tiers;
}

// Shows the player's own result above a list of rewards.
class EventRewardsPanel : public GameSprite {
 public:
  EventRewardsPanel(const EventPlayerInfo& standing, const std::vector<RewardTier>& tiers) {
    Art::fill(*this, "EventRewardsPanel");
    Util::showNew<LeaderboardTile>(child("placeholderSelf"),
                                   LeaderboardData::ofPlayer(standing.points, standing.rank),
                                   standing.isPercent);
    showTiers(tiers);
  }

  void setTitles(const char* ownResult, const char* rewards) {
    child<TextField>("selfTxt").setText(ownResult);
    child<TextField>("rewardsTxt").setText(rewards);
  }

 private:
  void showTiers(const std::vector<RewardTier>& tiers) {
    RowList& list = RowList::in(child("placeholderTiles"), {.pitch = EventRewardsTile::PITCH});
    list.setEmptyText("This one is just for the glory.");
    list.setRows(std::ssize(tiers), [tiers](int i) {
      return make<EventRewardsTile>(tiers[i].label, tiers[i].items, tiers[i].isOwn);
    });

    // Scroll to the last tier that the player has reached.
    for (int i = std::ssize(tiers) - 1; i >= 0; --i) {
      // Several tiers can be marked, so the search starts at the end: if tiers 0 to 2 are marked,
      // the list reveals tier 2. If none is marked, the list isn't scrolled.
      if (!tiers[i].isOwn) continue;
      list.reveal(i);
      break;
    }
  }
};

Ref<Sprite> createPanel(int tab, const EventRef& event, const EventPlayerInfo& standing) {
  if (tab == EventRewardsWindow::TAB_RANK) {
    const auto panel = make<EventRewardsPanel>(standing, rankTiersFor(event, standing));
    panel->setTitles("My Rank", "Rank Rewards");
    return panel;
  }
  const auto panel = make<EventRewardsPanel>(standing, pointTiers(event, standing.points));
  panel->setTitles("My Points", "Point Rewards");
  return panel;
}

}  // namespace

EventRewardsWindow::EventRewardsWindow(Record<EventRef> event, const EventPlayerInfo& standing)
    : BasicWindow({.title = "REWARDS"}), event_(std::move(event)), standing_(standing) {
  const bool hasRanks = hasTiers(event_->rankRewards()) || hasTiers(event_->percentRewards());
  const bool hasPoints = hasTiers(event_->pointRewards());
  // The buttons must exist before setTab() is called, because it highlights the current one. An
  // event with one kind of reward gets no buttons, and an event without rewards shows the empty
  // text of the rank tab.
  if (hasRanks && hasPoints) addTabButtons();
  setTab(hasPoints && !hasRanks ? TAB_POINTS : TAB_RANK);
}

void EventRewardsWindow::addTabButtons() {
  const auto rankBtn = Util::standardButton("StandardBlueButton", "rankBtn", "Rank");
  const auto pointsBtn = Util::standardButton("StandardBlueButton", "pointsBtn", "Points");
  Util::onClick(*rankBtn, this, [this] { setTab(TAB_RANK); });
  Util::onClick(*pointsBtn, this, [this] { setTab(TAB_POINTS); });
  // The order must match TAB_RANK and TAB_POINTS, because setTab() compares a button's index with
  // the tab.
  buttons_ = {rankBtn, pointsBtn};

  constexpr double gap = 12;
  const auto strip = make<Sprite>();
  Util::addToRow(*strip, rankBtn, gap);
  Util::addToRow(*strip, pointsBtn, gap);
  setBottomContent(strip);
}

void EventRewardsWindow::setTab(int tab) {
  // The window keeps the same event and standing for its whole life, so a panel can be stored and
  // shown again when the player returns to its tab.
  if (!panels_[tab]) panels_[tab] = createPanel(tab, *event_, standing_);
  setContent(panels_[tab]);
  for (int i = 0; i < std::ssize(buttons_); ++i) Util::setTab(buttons_[i], i == tab);
}
