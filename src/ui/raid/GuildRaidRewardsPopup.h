#pragma once

#include "model/raid/RevampedGuildRaidData.h"
#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;
class RevampedGuildZoneTile;

// Shows the rewards of a raid, and a button that opens the members' ranking.
class GuildRaidRewardsPopup : public BasicWindow {
 public:
  // `raid` must be the raid at the guild's tier.
  GuildRaidRewardsPopup(const Record<RevampedGuildRaidRef>& raid, RevampedGuildZoneTile& tile);

 private:
  void showLeaderboard(DALCEvent& reply);
};
