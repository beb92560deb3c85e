#pragma once

#include "model/raid/RevampedGuildRaidData.h"
#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;
class RevampedGuildZoneTile;

// Shows the rewards for a raid, with a button that opens the members' leaderboard.
class GuildRaidRewardsPopup : public BasicWindow {
 public:
  // `raid` must be the raid at the guild's tier.
  GuildRaidRewardsPopup(const Record<RevampedGuildRaidRef>& raid, RevampedGuildZoneTile& tile);

 private:
  void showLeaderboard(DALCEvent& reply);
};
