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

std::vector<Tier> rankTiers(const EventRef& event, const EventPlayerInfo& standing) {
  const auto written = [](int number) { return Util::numberFormat(number); };
  // Players who haven't fought yet have a percentile above 100.
  const bool ranked = standing.rank > 0 && (standing.rank <= 100 || !standing.isPercent);
  std::vector<Tier> tiers;
  for (bool percent : {false, true})
    if (const auto& table = percent ? event.percentRewards() : event.rankRewards())
      for (const EventRewardRef& tier : table->rewards())
        tiers.push_back({(percent ? "" : "Rank ") + spanOf(tier, percent, written), tier.items,
                         ranked && percent == standing.isPercent && tier.holds(standing.rank)});
  return tiers;
}

std::vector<Tier> pointTiers(const EventRef& event, int points) {
  std::vector<Tier> tiers;
  for (const EventRewardRef& tier : event.pointRewards()->rewards())
    tiers.push_back(
        {Util::numberFormat(std::max(tier.min, 0)) + " Points", tier.items, tier.holds(points)});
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
    // Scroll to the highest tier that the player has reached.
    if (const auto own = std::ranges::find(tiers.rbegin(), tiers.rend(), true, &Tier::active);
        own != tiers.rend())
      list.reveal(tiers.rend() - own - 1);
  }
};

}  // namespace

EventRewardsWindow::EventRewardsWindow(Record<EventRef> event, const EventPlayerInfo& standing)
    : BasicWindow({.title = "REWARDS"}), event_(std::move(event)), standing_(standing) {
  const bool ranks = hasTiers(event_->rankRewards()) || hasTiers(event_->percentRewards());
  const bool points = hasTiers(event_->pointRewards());
  if (ranks && points) {
    const auto strip = make<Sprite>();
    for (const auto& [name, caption] : {std::pair("rankBtn", "Rank"), {"pointsBtn", "Points"}}) {
      const auto button = Util::standardButton("StandardBlueButton", name, caption);
      Util::onClick(*button, this, [this, tab = int(buttons_.size())] { setTab(tab); });
      Util::addToRow(*strip, button, 12);
      buttons_.push_back(button);
    }
    setBottomContent(strip);
  }
  setTab(points && !ranks ? TAB_POINTS : TAB_RANK);
}

void EventRewardsWindow::setTab(int tab) {
  if (!panels_[tab]) panels_[tab] = make<EventRewardsPanel>(*event_, standing_, tab == TAB_RANK);
  setContent(panels_[tab]);
  for (int i = 0; i < std::ssize(buttons_); ++i) Util::setTab(buttons_[i], i == tab);
}
