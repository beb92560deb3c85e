#pragma once

#include "model/arena/ArenaPlayerInfo.h"
#include "model/event/EventRef.h"

// How the player stands in an arena before a fight and after winning it. Ranks are as the server
// sends them; a next goal is where the next tier of the point rewards begins.
class ArenaVictoryData {
 public:
  ArenaVictoryData(std::shared_ptr<const ArenaPlayerInfo> before, const Record<EventRef>& event);

  int getCurrentWinStreak() const { return before_->streak; }
  int getCurrentPoints() const { return before_->points; }
  double getCurrentMultiplier() const { return before_->multiplier; }
  int getCurrentNextPoints() const { return nextPoints_; }

  // Takes over the result of the battle. Before that all new values are 0.
  void updateNextValuesFromEsObject(const ServerObject& result);
  int getNewRank() const { return newRank_; }                // in an arena of guilds, the guild's
  int getNewGuildPoints() const { return newGuildPoints_; }  // -1 in an arena of players
  int getNewWinStreak() const { return newWinStreak_; }
  int getNewPoints() const { return newPoints_; }
  double getNewMultiplier() const { return newMultiplier_; }
  int getNewNextPoints() const { return newNextPoints_; }
  // What reaching the new next goal earns, or none.
  const EventRewardRef* getNewEventRewardRef() const {
    return pointRewards_.getRewardRef(newNextPoints_);
  }

 private:
  std::shared_ptr<const ArenaPlayerInfo> before_;
  EventRewards pointRewards_;
  int nextPoints_;
  int newRank_ = 0, newWinStreak_ = 0, newPoints_ = 0, newNextPoints_ = 0;
  int newGuildPoints_ = -1;
  double newMultiplier_ = 0;
};
