#pragma once

#include "model/arena/ArenaEventBook.h"
#include "model/event/EventInfoBook.h"
#include "model/leaderboard/LeaderboardData.h"
#include "ui/game/GameSprite.h"

class EventLeaderboardTile;
class RowList;

// Base class for the tabs of the arena rewards windows. Contains a 480 x 300 list with an optional
// header.
class EventListPanel : public GameSprite {
 protected:
  EventListPanel();
  // Replaces the current list and header.
  RowList& showList(double pitch, const Ref<DisplayObject>& head = {});
};

// Shows the player's progress towards the rewards for points.
class EventRewardsPointsPanel : public EventListPanel {
 public:
  EventRewardsPointsPanel(const EventRewards& rewards, int points);
};

class EventRewardsRankPanel : public EventListPanel {
 public:
  EventRewardsRankPanel(const ArenaEventRef& event, int rank, int points, bool usePercent);

  static Ref<Sprite> createNotEligibleBar(int minimum, int points);
};

struct LeaderboardOptions {
  bool percent = false;   // the player's rank is a percentile
  bool ofGuilds = false;  // ranks guilds instead of players
};

// A leaderboard of players or guilds, with the player's own row at the top. Empty until
// doGetLeaderboard() or populateWithData() is called.
class EventRewardsLeaderboardPanel : public EventListPanel {
 public:
  explicit EventRewardsLeaderboardPanel(LeaderboardData ownRow,
                                        const LeaderboardOptions& options = {});

  // Requests the leaderboard from the server. Calls after the first one have no effect.
  void doGetLeaderboard(const Record<EventInfoRef>& occurrence);
  // Shows the rows with at least `minimum` points. If the player has fewer points, a progress bar
  // replaces the player's own row.
  void populateWithData(std::vector<LeaderboardData> rows, int minimum = 0, int ownPoints = 0);

 private:
  void onLeaderboard(const ServerObject& reply, int minimum);
  bool isOwn(const LeaderboardData& row) const;
  Ref<EventLeaderboardTile> makeTile(const LeaderboardData& row) const;
  Ref<EventLeaderboardTile> makeOwnTile(const LeaderboardData& row) const;

  LeaderboardData ownRow_;
  bool percent_;
  const bool ofGuilds_;
  bool requested_ = false;
};
