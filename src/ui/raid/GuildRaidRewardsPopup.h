#pragma once

#include "model/raid/RevampedGuildRaidData.h"
#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;
class RevampedGuildZoneTile;

// What a raid pays for how many points, and the way to the members' ranking.
class GuildRaidRewardsPopup : public BasicWindow {
 public:
  // The raid is that of the guild's tier.
  GuildRaidRewardsPopup(const Record<RevampedGuildRaidRef>& raid, RevampedGuildZoneTile& tile);

 private:
  void showLeaderboard(DALCEvent& reply);
};
