#pragma once

#include "model/arena/ArenaPlayerInfo.h"
#include "model/event/EventRef.h"

// The player's results in an arena event before and after a victory. "Next points" means the number
// of points needed for the next reward.
class ArenaVictoryData {
 public:
  ArenaVictoryData(std::shared_ptr<const ArenaPlayerInfo> before, const Record<EventRef>& event);

  int getCurrentWinStreak() const { return before_->streak; }
  int getCurrentPoints() const { return before_->points; }
  double getCurrentMultiplier() const { return before_->multiplier; }
  int getCurrentNextPoints() const { return nextPoints_; }

  // Sets the new values from the result of the battle.
  void updateNextValuesFromEsObject(const ServerObject& result);
  int getNewRank() const { return newRank_; }                // rank of the guild in a guild arena
  int getNewGuildPoints() const { return newGuildPoints_; }  // -1 if it isn't a guild arena
  int getNewWinStreak() const { return newWinStreak_; }
  int getNewPoints() const { return newPoints_; }
  double getNewMultiplier() const { return newMultiplier_; }
  int getNewNextPoints() const { return newNextPoints_; }
  // Returns the reward for reaching getNewNextPoints(), or null.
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
