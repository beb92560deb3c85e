#pragma once

#include <memory>

#include "model/event/EventPlayerInfo.h"
#include "runtime/core/Dispatcher.h"

class EventInfoRef;

// Carries out what the buttons of an event's card ask for. Each kind of event has its own.
class EventProcessor : public Object {
 public:
  using Occurrence = std::shared_ptr<const EventInfoRef>;

  virtual void enterEvent(const Occurrence& occurrence, int challengeID) = 0;
  virtual void showEventLeaderboard(const Occurrence& occurrence,
                                    const EventPlayerInfo& standing) = 0;

  // The way into every type of event. The player leaves the live queue, and loses the fee that the
  // server has taken. The handler may take a DALCEvent&.
  static void askToEnter(int eventType, int challengeID, const Object* owner, Handler entered);
};
