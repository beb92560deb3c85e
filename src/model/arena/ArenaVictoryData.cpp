/*
 * Keeps the player's results from before a battle and derives the new ones from the server's
 * answer, looking up both next goals in the event's point rewards.
 */
#include "model/arena/ArenaVictoryData.h"

#include "es/EsConstants.h"

ArenaVictoryData::ArenaVictoryData(std::shared_ptr<const ArenaPlayerInfo> before,
                                   const Record<EventRef>& event)
    : before_(std::move(before)) {
  // Without an event or point rewards, both goals come from a default EventRewards.
  if (event && event->pointRewards()) pointRewards_ = *event->pointRewards();
  nextPoints_ = pointRewards_.getNextTierGoal(before_->points);
}

void ArenaVictoryData::updateNextValuesFromEsObject(const ServerObject& result) {
  newRank_ = result.getInteger(EsConstants::EVENT_RANK);
  newPoints_ = result.getInteger(EsConstants::EVENT_POINTS);
  newGuildPoints_ = result.getInteger(EsConstants::EVENT_GUILD_POINTS, -1);
  newMultiplier_ = result.getNumber(EsConstants::EVENT_MULTIPLIER);
  // Counted here rather than read from the answer: a streak of 4 becomes 5.
  newWinStreak_ = before_->streak + 1;
  newNextPoints_ = pointRewards_.getNextTierGoal(newPoints_);
}
