/*
 * Picks the processor for an event by its type and hands the player's button press on to it. The
 * choice is kept in EventDALC::processor_ until the next press replaces it or the session ends.
 */
#include "dalcs/EventDALC.h"

#include "model/character/PlayerSession.h"
#include "model/event/EventInfoBook.h"

// Clears both static fields, so that nothing carries over into the next player's session.
static const bool forgets = PlayerSession::onEnd([] {
  EventDALC::setEventProcessor(nullptr);
  EventDALC::cleanArenaVictoryData();
});

// Runs the registered function on every call. The occurrence must not be null, as its type is read
// at once.
static Ref<EventProcessor> chooseProcessor(const EventDALC::Occurrence& occurrence) {
  const auto processor = EventDALC::processors.find(occurrence->type());
  return processor == EventDALC::processors.end() ? nullptr : processor->second();
}

void EventDALC::handleEnter(const Occurrence& occurrence, int challengeID) {
  processor_ = chooseProcessor(occurrence);
  if (processor_) processor_->enterEvent(occurrence, challengeID);
}

void EventDALC::handleShowLeaderboard(const Occurrence& occurrence,
                                      const EventPlayerInfo& standing) {
  processor_ = chooseProcessor(occurrence);
  if (processor_) processor_->showEventLeaderboard(occurrence, standing);
}
