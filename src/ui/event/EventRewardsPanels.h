#pragma once

#include "model/arena/ArenaEventBook.h"
#include "model/event/EventInfoBook.h"
#include "model/event/EventPlayerInfo.h"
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

// How far the points have come towards each tier: the player's own, or those of the guild.
class EventRewardsPointsPanel : public EventListPanel {
 public:
  EventRewardsPointsPanel(const EventRef& event, int points, bool personal = false);
};

class EventRewardsRankPanel : public EventListPanel {
 public:
  EventRewardsRankPanel(const ArenaEventRef& event, int rank, int points, bool usePercent);

  static Ref<Sprite> createNotEligibleBar(int minimum, int points);
};

// Players or guilds below the player's own row. It is empty until it is asked or given its rows.
class EventRewardsLeaderboardPanel : public EventListPanel {
 public:
  EventRewardsLeaderboardPanel(Record<EventInfoRef> occurrence,
                               const std::optional<EventPlayerInfo>& standing,
                               std::optional<LeaderboardData> ownRow, bool percentOff = false,
                               bool guildBoard = false);

  void doGetLeaderboard();
  // Who has too few points to be ranked is left out, and the player is told so, or not.
  void populateWithData(std::vector<LeaderboardData> rows, bool filterIneligible = true,
                        bool checkEligibility = true);

 private:
  const Record<EventInfoRef> occurrence_;
  const std::optional<LeaderboardData> ownRow_;
  const bool percent_, guildBoard_;
  int rank_ = 0, points_ = 0;
};
