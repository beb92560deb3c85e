#include "dalcs/EventDALC.h"

void EventDALC::handleEnter(const Occurrence& occurrence, int challengeID) {
  processor_ = chooseProcessor ? chooseProcessor(occurrence) : nullptr;
  if (processor_) processor_->enterEvent(occurrence, challengeID);
}

void EventDALC::handleShowLeaderboard(const Occurrence& occurrence,
                                      const std::optional<EventPlayerInfo>& standing) {
  processor_ = chooseProcessor ? chooseProcessor(occurrence) : nullptr;
  if (processor_)
    processor_->showEventLeaderboard(occurrence, standing.value_or(EventPlayerInfo{}));
}
