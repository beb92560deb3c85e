#pragma once

#include "model/leaderboard/LeaderboardData.h"
#include "ui/game/GameSprite.h"

// The rows of leaderboards, from their upper left corners. Those of players open their profiles.
// With `percent`, the rank is the best so many per cent.

// With the guild's initials; 340 wide. It knows the player's own row.
class LeaderboardTile : public GameSprite {
 public:
  static constexpr double PITCH = 38;

  explicit LeaderboardTile(const LeaderboardData& row, bool percent = false);
};

// With the bare name; 448 wide.
class EventLeaderboardTile : public GameSprite {
 public:
  static constexpr double PITCH = 38.5;

  explicit EventLeaderboardTile(const LeaderboardData& row, bool highlighted = false,
                                bool percent = false, bool guildBoard = false);
};
