#pragma once

#include "model/event/EventPlayerInfo.h"
#include "ui/basicwindow/BasicTabbedWindow.h"
#include "ui/event/EventRewardsPanels.h"

class DALCEvent;

// What an arena pays by points and by rank, and its leaderboard.
class ArenaRewardsWindow : public BasicTabbedWindow {
 public:
  ArenaRewardsWindow(const Record<EventInfoRef>& occurrence, const EventPlayerInfo& standing)
      : ArenaRewardsWindow(occurrence, standing, "arena_rewards_title", false) {}

 protected:
  // The title is the key of a text.
  ArenaRewardsWindow(const Record<EventInfoRef>& occurrence, const EventPlayerInfo& standing,
                     const char* title, bool byGuild);

  const Record<EventInfoRef> occurrence_;

 private:
  void onTabSelected() override;

  Ref<EventRewardsLeaderboardPanel> leaderboard_;
};

// The same with guilds in the place of players, and with what each member has scored.
class ArenaGuildRewardsWindow : public ArenaRewardsWindow {
 public:
  ArenaGuildRewardsWindow(const Record<EventInfoRef>& occurrence, const EventPlayerInfo& standing);

 private:
  void showContributions(DALCEvent& reply);
};
