#pragma once

#include "model/leaderboard/LeaderboardData.h"
#include "ui/game/GameSprite.h"

// Rows for leaderboards, with their origin in the upper left corner. Clicking a row opens the
// player's profile. If `percent` is true, the rank is a percentile.

// Shows the player's name with the initials of their guild, and highlights the current player. The
// row is 340 units wide.
class LeaderboardTile : public GameSprite {
 public:
  static constexpr double PITCH = 38;

  explicit LeaderboardTile(const LeaderboardData& row, bool percent = false);
};

struct EventLeaderboardTileOptions {
  bool highlighted = false;  // marks the player's own row
  bool percent = false;      // shows the rank as a percentile
  bool isGuild = false;      // the row is about a guild, which has no profile
};

// A leaderboard row, 448 units wide. Shows the player's name without guild initials.
class EventLeaderboardTile : public GameSprite {
 public:
  static constexpr double PITCH = 38.5;

  explicit EventLeaderboardTile(const LeaderboardData& row,
                                const EventLeaderboardTileOptions& options = {});
};
