#pragma once

#include "model/leaderboard/LeaderboardData.h"
#include "ui/game/GameSprite.h"

// Rows for leaderboards. Clicking a row opens the player's profile. With `percent`, the rank is a
// percentile. The origin is the upper left corner.

// Shows the player's name with the initials of their guild, and highlights the current player. The
// row is 340 units wide.
class LeaderboardTile : public GameSprite {
 public:
  static constexpr double PITCH = 38;

  explicit LeaderboardTile(const LeaderboardData& row, bool percent = false);
};

// Shows a name without guild initials. The row is 448 units wide.
class EventLeaderboardTile : public GameSprite {
 public:
  static constexpr double PITCH = 38.5;

  explicit EventLeaderboardTile(const LeaderboardData& row, bool highlighted = false,
                                bool percent = false, bool guildBoard = false);
};
