#pragma once

#include "model/arena/ArenaEventBook.h"

// An arena event in which players also earn points for their guild.
class ArenaGuildEventRef : public ArenaEventRef {
 public:
  explicit ArenaGuildEventRef(const pugi::xml_node& event);

  // Returns the rewards for the guild's points. For the player's own points, see pointRewards().
  const EventRewards& guildPointRewards() const { return guildPointRewards_; }

 private:
  EventRewards guildPointRewards_;
};

class ArenaGuildEventBook : public EventBook<ArenaGuildEventRef> {
 public:
  static void init();
};
