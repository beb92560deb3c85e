#pragma once

#include "model/event/EventRef.h"

// A gauntlet, in which players use tickets to fight the defence teams of other players.
class PvPEventRef : public EventRef {
 public:
  explicit PvPEventRef(const pugi::xml_node& event, int type = EVENT_TYPE_PVP)
      : EventRef(type, event, ANY_VALUE) {}
};

class PvPEventBook : public EventBook<PvPEventRef> {
 public:
  static void init();
};
