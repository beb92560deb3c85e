/*
 * Builds the lists of point rewards, rank rewards and leaderboard rows for arenas. The panels get
 * a list from showList() and give it a function that creates the tile for an index. The rank and
 * leaderboard panels put a progress bar in the header while the player lacks the required points.
 * Only the leaderboard panel asks the server: doGetLeaderboard() sends the request,
 * onLeaderboard() stores the player's result, and populateWithData() filters and shows the rows.
 */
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
    // The goal itself counts: 500 of 500 points is complete, but 499 is still in progress.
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
  EventRankRewardsTile(const std::string& ranks, const ItemList& items, bool isOwnTier) {
    Art::fill(*this, "EventRankRewardsTile");
    Util::setFittedText(child<TextField>("rankTxt"), ranks);
    child("bluePanel").setVisible(isOwnTier);
    showRewards(child("placeholderReward"), items);
  }
};

constexpr int NO_RANK = 0;

std::string placesOfTier(const EventRewardRef& tier) {
  return placesOf(tier, [](int place) { return std::to_string(place); });
}

// Returns the number of points that an arena requires for a rank. `occurrence` must be an arena.
int minRankPoints(const Record<EventInfoRef>& occurrence) {
  const Record<EventRef> event = EventInfoBook::lookupEvent(occurrence);
  // The cast to a reference throws std::bad_cast if the event isn't an arena.
  return dynamic_cast<const ArenaEventRef&>(*event).minRankPoints();
}

}  // namespace

EventListPanel::EventListPanel() { Art::fill(*this, "EventListPanel"); }

RowList& EventListPanel::showList(double pitch, const Ref<DisplayObject>& head) {
  Util::showIn(child("placeholderHead"), head, Fit::none);
  child("divider").setVisible(bool(head));

  DisplayObject& wholePanel = child("placeholderList");
  DisplayObject& belowHead = child("placeholderRest");
  // The header decides which of the two placeholders gets the list. The other one may still hold
  // earlier content, which would remain beside the new list. For example, the leaderboard is
  // requested in the whole panel but shown below a header.
  Util::vacate(head ? wholePanel : belowHead);
  RowList& list = RowList::in(head ? belowHead : wholePanel, {.pitch = pitch});
  list.scrollBar().listenForWheel(this);  // also scrolls while the pointer is over the header
  return list;
}

EventRewardsPointsPanel::EventRewardsPointsPanel(const EventRewards& rewards, int points) {
  const std::vector<EventRewardRef> tiers = rewards.rewards();
  RowList& list = showList(TIER_PITCH);
  list.setEmptyText("Points earn no rewards here.");
  // The function keeps its own copies of the tiers and points, so it stays valid after the
  // constructor has returned.
  list.setRows(std::ssize(tiers), [=](int i) {
    return make<EventPointsRewardsTile>(tiers[i].items, points, tiers[i].min);
  });
}

EventRewardsRankPanel::EventRewardsRankPanel(const ArenaEventRef& event, int rank, int points,
                                             bool usePercent) {
  const bool eligible = points > event.minRankPoints();
  // At most one of the two ranks is set, as rankTiers() expects. For an eligible player with a
  // rank of 7 and `usePercent`, the place is 0 and the percentile is 7. For other players both are
  // 0, so no tier is highlighted.
  const int place = eligible && !usePercent ? rank : NO_RANK;
  const int percentile = eligible && usePercent ? rank : NO_RANK;
  const std::vector<RewardTier> tiers = rankTiers(event, place, percentile, placesOfTier);

  Ref<Sprite> head;
  if (!eligible) head = createNotEligibleBar(event.minRankPoints(), points);
  RowList& list = showList(TIER_PITCH, head);
  list.setEmptyText("Ranks earn no rewards here.");
  list.setRows(std::ssize(tiers), [tiers](int i) {
    return make<EventRankRewardsTile>(tiers[i].label, tiers[i].items, tiers[i].isOwn);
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

void EventRewardsLeaderboardPanel::doGetLeaderboard(const Record<EventInfoRef>& occurrence) {
  if (requested_) return;
  // Set before the reply arrives, so that a second call in the meantime doesn't send another
  // request.
  requested_ = true;

  const auto request = [occurrence] {
    return LeaderboardDALC::doGetLeaderboard(occurrence->type(), occurrence->id(), player().id());
  };
  const auto show = [this, minimum = minRankPoints(occurrence)](DALCEvent& reply) {
    onLeaderboard(reply.esob, minimum);
  };
  ServerContent::of(child("placeholderList"), request, show);
}

void EventRewardsLeaderboardPanel::onLeaderboard(const ServerObject& reply, int minimum) {
  // The server sends percentiles as negative numbers.
  const int rank = reply.getInteger(EsConstants::EVENT_RANK);
  // A reply of -7 becomes rank 7 as a percentile, and a reply of 7 becomes place 7. This replaces
  // the setting from the options. `ownRow_` must be up to date before the rows are created,
  // because isOwn() and makeOwnTile() read it.
  percent_ = rank < 0;
  ownRow_.rank = std::abs(rank);
  ownRow_.value = reply.getInteger(EsConstants::EVENT_POINTS);
  populateWithData(LeaderboardData::listFromEsObject(reply), minimum, ownRow_.value);
}

void EventRewardsLeaderboardPanel::populateWithData(std::vector<LeaderboardData> rows, int minimum,
                                                    int ownPoints) {
  // The minimum itself is enough: if it is 100, a row with 100 points stays and one with 99 goes.
  std::erase_if(rows, [=](const LeaderboardData& row) { return row.value < minimum; });

  Ref<Sprite> head;
  if (ownPoints < minimum)
    head = EventRewardsRankPanel::createNotEligibleBar(minimum, ownPoints);
  else
    head = makeOwnTile(ownRow_);
  RowList& list = showList(EventLeaderboardTile::PITCH, head);
  list.setEmptyText("Nobody is ranked yet. Be the first!", "FriendlyPets");

  // Count the rows before the lambda takes them. The arguments of a call have no fixed order of
  // evaluation, so `rows` could already be empty there.
  const int count = std::ssize(rows);
  list.setRows(count, [this, rows = std::move(rows)](int i) {
    return isOwn(rows[i]) ? makeOwnTile(rows[i]) : makeTile(rows[i]);
  });
}

// The rank alone isn't enough, because a percentile of 7 is stored as the same number as place 7
// and would match another player's row.
bool EventRewardsLeaderboardPanel::isOwn(const LeaderboardData& row) const {
  // Don't compare ids, because the row of a guild contains the guild's id, but `ownRow_` contains
  // the player's.
  return row.rank == ownRow_.rank && row.name == ownRow_.name;
}

Ref<EventLeaderboardTile> EventRewardsLeaderboardPanel::makeTile(const LeaderboardData& row) const {
  return make<EventLeaderboardTile>(row, EventLeaderboardTileOptions{.isGuild = ofGuilds_});
}

// Only the player's own rank can be a percentile.
Ref<EventLeaderboardTile> EventRewardsLeaderboardPanel::makeOwnTile(
    const LeaderboardData& row) const {
  return make<EventLeaderboardTile>(
      row,
      EventLeaderboardTileOptions{.highlighted = true, .percent = percent_, .isGuild = ofGuilds_});
}
