#pragma once

#include <memory>

#include "model/event/EventPlayerInfo.h"
#include "runtime/core/Object.h"

class EventInfoRef;

// Carries out what the buttons of an event's card ask for. Each kind of event has its own.
class EventProcessor : public Object {
 public:
  using Occurrence = std::shared_ptr<const EventInfoRef>;

  virtual void enterEvent(const Occurrence& occurrence, int challengeID) = 0;
  virtual void showEventLeaderboard(const Occurrence& occurrence,
                                    const EventPlayerInfo& standing) = 0;
};
