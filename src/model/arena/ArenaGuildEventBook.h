#pragma once

#include "model/arena/ArenaEventBook.h"

// An arena in which the members of a guild score for it as well.
class ArenaGuildEventRef : public ArenaEventRef {
 public:
  explicit ArenaGuildEventRef(const pugi::xml_node& event);

  // What the points of the guild earn. The player's own are the event's point rewards.
  const EventRewards& guildPointRewards() const { return guildPointRewards_; }

 private:
  EventRewards guildPointRewards_;
};

class ArenaGuildEventBook : public EventBook<ArenaGuildEventRef> {
 public:
  static void init();
};
