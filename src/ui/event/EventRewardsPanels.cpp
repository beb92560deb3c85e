#include "ui/event/EventRewardsPanels.h"

#include "dalcs/LeaderboardDALC.h"
#include "model/character/CurrentPlayer.h"
#include "runtime/art/Art.h"
#include "ui/event/EventReward.h"
#include "ui/leaderboard/LeaderboardTile.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/RevampedGuildRaidHealthBar.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ServerContent.h"
#include "ui/utility/Slot.h"
#include "utility/Format.h"

namespace {

constexpr double TIER_PITCH = 71;

void showBar(Sprite& holder, int goal, int points, const HealthBarOptions& options) {
  RevampedGuildRaidHealthBar::in(holder.child("placeholderProgressBar"), goal, std::max(points, 0),
                                 options)
      .setCustomColors(Util::LIGHT_GREEN, Util::GREEN);
}

class EventPointsRewardsTile : public GameSprite {
 public:
  EventPointsRewardsTile(const ItemList& items, int points, int goal) {
    Art::fill(*this, "EventPointsRewardsTile");
    const bool reached = points >= goal;
    Util::setFittedText(child<TextField>("currentPointsTxt"),
                        Util::numberFormat(points) + " / " + Util::numberFormat(goal));
    TextField& status = child<TextField>("statusTxt");
    status.setTextColor(reached ? 0xD9A6FF : 0xFF9900);
    status.setText(reached ? "COMPLETE!" : "IN PROGRESS");
    child("doneMark").setVisible(reached);
    showBar(*this, goal, points, {.usePercent = true});
    showRewards(child("placeholderReward"), items);
  }
};

class EventRankRewardsTile : public GameSprite {
 public:
  EventRankRewardsTile(const EventRewardRef& tier, bool highlighted, bool percent) {
    Art::fill(*this, "EventRankRewardsTile");
    const auto written = [](int number) { return std::to_string(number); };
    Util::setFittedText(child<TextField>("rankTxt"), spanOf(tier, percent, written));
    child("bluePanel").setVisible(highlighted);
    showRewards(child("placeholderReward"), tier.items);
  }
};

}  // namespace

EventListPanel::EventListPanel() { Art::fill(*this, "EventListPanel"); }

RowList& EventListPanel::showList(double pitch, const Ref<DisplayObject>& head) {
  Util::showIn(child("placeholderHead"), head, Fit::none);
  child("divider").setVisible(bool(head));

  // Below a header, the list is shorter and has another placeholder.
  DisplayObject& wholePanel = child("placeholderList");
  DisplayObject& belowHead = child("placeholderRest");
  Util::vacate(head ? wholePanel : belowHead);
  RowList& list = RowList::in(head ? belowHead : wholePanel, {.pitch = pitch});
  list.scrollBar().listenForWheel(this);  // also scrolls while the pointer is over the header
  return list;
}

EventRewardsPointsPanel::EventRewardsPointsPanel(const EventRewards& rewards, int points) {
  const std::vector<EventRewardRef> tiers = rewards.rewards();
  RowList& list = showList(TIER_PITCH);
  list.setEmptyText("Points earn no rewards here.");
  list.setRows(std::ssize(tiers), [=](int i) {
    return make<EventPointsRewardsTile>(tiers[i].items, points, tiers[i].min);
  });
}

EventRewardsRankPanel::EventRewardsRankPanel(const ArenaEventRef& event, int rank, int points,
                                             bool usePercent) {
  // The tiers for places come first, followed by those for percentiles.
  std::vector<EventRewardRef> tiers = event.rankRewards().value_or(EventRewards()).rewards();
  const int places = std::ssize(tiers);
  if (const auto& percents = event.percentRewards())
    tiers.insert(tiers.end(), percents->rewards().begin(), percents->rewards().end());

  const bool eligible = points > event.minRankPoints();
  Ref<Sprite> head;
  if (!eligible) head = createNotEligibleBar(event.minRankPoints(), points);
  RowList& list = showList(TIER_PITCH, head);
  list.setEmptyText("Ranks earn no rewards here.");
  list.setRows(std::ssize(tiers), [=](int i) {
    const bool isPercentile = i >= places;
    const bool isRanked = eligible && rank > 0 && isPercentile == usePercent;
    const bool isOwnTier = isRanked && tiers[i].holds(rank);
    return make<EventRankRewardsTile>(tiers[i], isOwnTier, isPercentile);
  });
}

Ref<Sprite> EventRewardsRankPanel::createNotEligibleBar(int minimum, int points) {
  const Ref<Sprite> bar = Art::create("EventNotEligibleBar");
  showBar(*bar, minimum, points, {.showHealth = true, .healthName = "Points"});
  return bar;
}

EventRewardsLeaderboardPanel::EventRewardsLeaderboardPanel(LeaderboardData ownRow,
                                                           const LeaderboardOptions& options)
    : ownRow_(std::move(ownRow)), percent_(options.percent), ofGuilds_(options.ofGuilds) {}

void EventRewardsLeaderboardPanel::doGetLeaderboard(const Record<EventInfoRef>& arena) {
  if (fetched_) return;
  fetched_ = true;

  const auto& event = dynamic_cast<const ArenaEventRef&>(*EventInfoBook::lookupEvent(arena));
  const auto show = [this, minimum = event.minRankPoints()](DALCEvent& reply) {
    const int rank = reply.esob.getInteger(EsConstants::EVENT_RANK);
    ownRow_.value = reply.esob.getInteger(EsConstants::EVENT_POINTS);
    ownRow_.rank = std::abs(rank);
    percent_ = rank < 0;  // the server sends percentiles as negative numbers
    populateWithData(LeaderboardData::listFromEsObject(reply.esob), minimum, ownRow_.value);
  };
  const auto request = [arena] {
    return LeaderboardDALC::doGetLeaderboard(arena->type(), arena->id(), player().id());
  };
  ServerContent::of(child("placeholderList"), request, show);
}

void EventRewardsLeaderboardPanel::populateWithData(std::vector<LeaderboardData> rows, int minimum,
                                                    int ownPoints) {
  std::erase_if(rows, [=](const auto& row) { return row.value < minimum; });

  Ref<Sprite> head;
  if (ownPoints < minimum)
    head = EventRewardsRankPanel::createNotEligibleBar(minimum, ownPoints);
  else
    head = makeTile(ownRow_, true);
  RowList& list = showList(EventLeaderboardTile::PITCH, head);
  list.setEmptyText("Nobody is ranked yet. Be the first!", "FriendlyPets");

  const int count = std::ssize(rows);
  list.setRows(count, [this, rows = std::move(rows)](int i) {
    const bool isOwn = rows[i].rank == ownRow_.rank && rows[i].name == ownRow_.name;
    return makeTile(rows[i], isOwn);
  });
}

Ref<EventLeaderboardTile> EventRewardsLeaderboardPanel::makeTile(const LeaderboardData& row,
                                                                 bool isOwn) const {
  // Only the player's own rank can be a percentile.
  return make<EventLeaderboardTile>(
      row, EventLeaderboardTileOptions{
               .highlighted = isOwn, .percent = isOwn && percent_, .isGuild = ofGuilds_});
}
