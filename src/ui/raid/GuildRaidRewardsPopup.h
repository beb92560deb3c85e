#pragma once

#include <optional>

#include "model/raid/RevampedGuildRaidData.h"
#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;

// What a raid pays for how many points, and the way to the members' ranking.
class GuildRaidRewardsPopup : public BasicWindow {
 public:
  GuildRaidRewardsPopup(const Record<RevampedGuildRaidRef>& raid,
                        const std::optional<RevampedGuildRaidCharData>& contribution);

 private:
  void showLeaderboard(DALCEvent& reply);
};
