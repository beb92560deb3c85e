#pragma once

#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/event/EventRewardsPanels.h"

class DALCEvent;

// What an arena pays by points and by rank, and its leaderboard.
class ArenaRewardsWindow : public BasicTabbedWindow {
 public:
  ArenaRewardsWindow(Record<EventInfoRef> occurrence, const EventPlayerInfo& standing,
                     const std::string& title = "ARENA REWARDS")
      : ArenaRewardsWindow(std::move(occurrence), standing, title, false) {}

 protected:
  ArenaRewardsWindow(Record<EventInfoRef> occurrence, const EventPlayerInfo& standing,
                     const std::string& title, bool byGuild);

  void onTabSelected() override;

  const Record<EventInfoRef> occurrence_;
  const EventPlayerInfo standing_;

 private:
  Ref<EventRewardsLeaderboardPanel> unfetched_;  // until its tab is first opened
};

// The same with guilds in the place of players, and with what each member has scored.
class ArenaGuildRewardsWindow : public ArenaRewardsWindow {
 public:
  ArenaGuildRewardsWindow(Record<EventInfoRef> occurrence, const EventPlayerInfo& standing,
                          const std::string& title = "GUILD ARENA REWARDS");

 private:
  void showContributions(DALCEvent& reply);
};
