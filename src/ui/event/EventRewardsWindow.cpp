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

struct Tier {
  std::string label;
  ItemList items;
  bool active;
};

bool hasTiers(const std::optional<EventRewards>& table) {
  return table && !table->rewards().empty();
}

// Returns the tiers for places, followed by those for percentiles.
std::vector<Tier> rankTiers(const EventRef& event, const EventPlayerInfo& standing) {
  // Players who haven't fought yet have a percentile above 100.
  const bool hasFought = !standing.isPercent || standing.rank <= 100;
  const bool isRanked = standing.rank > 0 && hasFought;

  std::vector<Tier> tiers;
  const auto addTiers = [&](const std::optional<EventRewards>& table, bool percent) {
    if (!table) return;
    const auto written = [](int number) { return Util::numberFormat(number); };
    const char* prefix = percent ? "" : "Rank ";
    for (const EventRewardRef& tier : table->rewards()) {
      const bool isReached = isRanked && percent == standing.isPercent && tier.holds(standing.rank);
      tiers.push_back({prefix + spanOf(tier, percent, written), tier.items, isReached});
    }
  };
  addTiers(event.rankRewards(), false);
  addTiers(event.percentRewards(), true);
  return tiers;
}

std::vector<Tier> pointTiers(const EventRef& event, int points) {
  std::vector<Tier> tiers;
  for (const EventRewardRef& tier : event.pointRewards()->rewards()) {
    const std::string label = Util::numberFormat(std::max(tier.min, 0)) + " Points";
    tiers.push_back({label, tier.items, tier.holds(points)});
  }
  return tiers;
}

class EventRewardsPanel : public GameSprite {
 public:
  EventRewardsPanel(const EventRef& event, const EventPlayerInfo& standing, bool byRank) {
    Art::fill(*this, "EventRewardsPanel");
    child<TextField>("selfTxt").setText(byRank ? "My Rank" : "My Points");
    child<TextField>("rewardsTxt").setText(byRank ? "Rank Rewards" : "Point Rewards");
    Util::showNew<LeaderboardTile>(child("placeholderSelf"),
                                   LeaderboardData::ofPlayer(standing.points, standing.rank),
                                   standing.isPercent);
    const auto tiers = byRank ? rankTiers(event, standing) : pointTiers(event, standing.points);
    RowList& list = RowList::in(child("placeholderTiles"), {.pitch = EventRewardsTile::PITCH});
    list.setEmptyText("This one is just for the glory.");
    list.setRows(std::ssize(tiers), [tiers](int i) {
      return make<EventRewardsTile>(tiers[i].label, tiers[i].items, tiers[i].active);
    });
    // Scroll to the last tier that the player has reached.
    for (int i = std::ssize(tiers) - 1; i >= 0; --i) {
      if (!tiers[i].active) continue;
      list.reveal(i);
      break;
    }
  }
};

}  // namespace

EventRewardsWindow::EventRewardsWindow(Record<EventRef> event, const EventPlayerInfo& standing)
    : BasicWindow({.title = "REWARDS"}), event_(std::move(event)), standing_(standing) {
  const bool hasRanks = hasTiers(event_->rankRewards()) || hasTiers(event_->percentRewards());
  const bool hasPoints = hasTiers(event_->pointRewards());
  if (hasRanks && hasPoints) addTabButtons();
  setTab(hasPoints && !hasRanks ? TAB_POINTS : TAB_RANK);
}

void EventRewardsWindow::addTabButtons() {
  const auto rankBtn = Util::standardButton("StandardBlueButton", "rankBtn", "Rank");
  const auto pointsBtn = Util::standardButton("StandardBlueButton", "pointsBtn", "Points");
  Util::onClick(*rankBtn, this, [this] { setTab(TAB_RANK); });
  Util::onClick(*pointsBtn, this, [this] { setTab(TAB_POINTS); });
  buttons_ = {rankBtn, pointsBtn};

  constexpr double gap = 12;
  const auto strip = make<Sprite>();
  Util::addToRow(*strip, rankBtn, gap);
  Util::addToRow(*strip, pointsBtn, gap);
  setBottomContent(strip);
}

void EventRewardsWindow::setTab(int tab) {
  if (!panels_[tab]) panels_[tab] = make<EventRewardsPanel>(*event_, standing_, tab == TAB_RANK);
  setContent(panels_[tab]);
  for (int i = 0; i < std::ssize(buttons_); ++i) Util::setTab(buttons_[i], i == tab);
}
