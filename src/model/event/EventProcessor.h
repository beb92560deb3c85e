#pragma once

#include <memory>

#include "model/event/EventPlayerInfo.h"
#include "runtime/core/Dispatcher.h"

class EventInfoRef;

// Handles the buttons on an event's card. Each kind of event has its own subclass.
class EventProcessor : public Object {
 public:
  using Occurrence = std::shared_ptr<const EventInfoRef>;

  virtual void enterEvent(const Occurrence& occurrence, int challengeID) = 0;
  virtual void showEventLeaderboard(const Occurrence& occurrence,
                                    const EventPlayerInfo& standing) = 0;

  // Asks the server to enter an event, and deducts the fee. Also removes the player from the queue
  // for live battles.
  static void askToEnter(int eventType, int challengeID, const Object* owner, Handler entered);
};
