#pragma once

#include "model/arena/ArenaEventBook.h"
#include "model/event/EventInfoBook.h"
#include "model/leaderboard/LeaderboardData.h"
#include "ui/game/GameSprite.h"

class RowList;

// The tabs of the arenas' rewards windows: a list in a well of 480 x 300, perhaps below a head.
class EventListPanel : public GameSprite {
 protected:
  EventListPanel();
  // Takes the place of the list and the head before.
  RowList& showList(double pitch, const Ref<DisplayObject>& head = {});
};

// How far the points have come towards each tier.
class EventRewardsPointsPanel : public EventListPanel {
 public:
  EventRewardsPointsPanel(const EventRewards& rewards, int points);
};

class EventRewardsRankPanel : public EventListPanel {
 public:
  EventRewardsRankPanel(const ArenaEventRef& event, int rank, int points, bool usePercent);

  static Ref<Sprite> createNotEligibleBar(int minimum, int points);
};

// Players or guilds below the player's own row, whose rank may be a percentile. It is empty until
// it is told to fetch them or given its rows.
class EventRewardsLeaderboardPanel : public EventListPanel {
 public:
  explicit EventRewardsLeaderboardPanel(LeaderboardData ownRow, bool percent = false,
                                        bool guildBoard = false);

  // Only the first call counts.
  void doGetLeaderboard(const Record<EventInfoRef>& arena);
  // Whoever has fewer points than it takes to be ranked is left out. If that is the player, the way
  // there takes the place of the own row.
  void populateWithData(std::vector<LeaderboardData> rows, int minimum = 0, int ownPoints = 0);

 private:
  LeaderboardData ownRow_;
  bool percent_;
  const bool guildBoard_;
  bool fetched_ = false;
};
