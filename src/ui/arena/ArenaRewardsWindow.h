#pragma once

#include "model/event/EventPlayerInfo.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/event/EventRewardsPanels.h"

class DALCEvent;

// Shows an arena's leaderboard and rewards.
class ArenaRewardsWindow : public BasicTabbedWindow {
 public:
  ArenaRewardsWindow(const Record<EventInfoRef>& occurrence, const EventPlayerInfo& standing)
      : ArenaRewardsWindow(occurrence, standing, PLAYERS) {}

 protected:
  enum Ranked { PLAYERS, GUILDS };

  ArenaRewardsWindow(const Record<EventInfoRef>& occurrence, const EventPlayerInfo& standing,
                     Ranked ranked);

  const Record<EventInfoRef> occurrence_;

 private:
  void onTabSelected() override;

  Ref<EventRewardsLeaderboardPanel> leaderboard_;
};

// A leaderboard of guilds, which also shows the points of each guild member.
class ArenaGuildRewardsWindow : public ArenaRewardsWindow {
 public:
  ArenaGuildRewardsWindow(const Record<EventInfoRef>& occurrence, const EventPlayerInfo& standing);

 private:
  void requestContributions();
  void showContributions(DALCEvent& reply);
};
