#pragma once

#include "model/raid/RevampedGuildRaidData.h"
#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;
class RowList;
class RevampedGuildZoneTile;

// Shows the rewards for a raid and the player's points, with a button that opens the members'
// leaderboard.
class GuildRaidRewardsPopup : public BasicWindow {
 public:
  // `raid` must be the raid at the guild's tier.
  GuildRaidRewardsPopup(const Record<RevampedGuildRaidRef>& raid, RevampedGuildZoneTile& tile);

 private:
  void showName();
  void addLeaderboardButton();
  void showPoints(int points);
  void showLeaderboard(DALCEvent& reply);

  const Record<RevampedGuildRaidRef> raid_;
  int reached_ = -1;  // index of the player's reward, or -1 if they have too few points for one
  RowList* list_;
};
