#pragma once

#include "model/event/EventRef.h"

// An arena: players fight copies of the teams of others for points.
class ArenaEventRef : public EventRef {
 public:
  explicit ArenaEventRef(const pugi::xml_node& event)
      : ArenaEventRef(EVENT_TYPE_ARENA, event, {}) {}

  // The points that it takes to be ranked.
  int minRankPoints() const { return minRankPoints_; }

 protected:
  ArenaEventRef(int type, const pugi::xml_node& event, const EventRewardBounds& missing)
      : EventRef(type, event, missing),
        minRankPoints_(XMLReader::integer(event, "minRankPoints")) {}

 private:
  int minRankPoints_;
};

class ArenaEventBook : public EventBook<ArenaEventRef> {
 public:
  static void init();
};
