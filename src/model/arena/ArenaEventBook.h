#pragma once

#include "model/event/EventRef.h"

// An event in which players earn points by fighting copies of other players' teams.
class ArenaEventRef : public EventRef {
 public:
  explicit ArenaEventRef(const pugi::xml_node& event)
      : ArenaEventRef(EVENT_TYPE_ARENA, event, {}) {}

  // Returns the number of points needed to enter the ranking.
  int minRankPoints() const { return minRankPoints_; }

 protected:
  ArenaEventRef(int type, const pugi::xml_node& event, const EventRewardBounds& defaults)
      : EventRef(type, event, defaults),
        minRankPoints_(XMLReader::integer(event, "minRankPoints")) {}

 private:
  int minRankPoints_;
};

class ArenaEventBook : public EventBook<ArenaEventRef> {
 public:
  static void init();
};
