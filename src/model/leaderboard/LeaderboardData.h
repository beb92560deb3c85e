/*
 * One row of a leaderboard, for a character or a guild, with ways to build it.
 */
#pragma once

#include <string>
#include <vector>

#include "es/ServerObject.h"

struct LeaderboardData {
  int charID = 0;
  std::string name, guildInitials;
  int value = 0;  // determines the rank
  // Stays -1 if the server sends no rank.
  int rank = -1;

  static LeaderboardData ofPlayer(int value, int rank);
  static LeaderboardData ofGuild(int value, int rank);  // the player's own guild
  static std::vector<LeaderboardData> listFromEsObject(const ServerObject& answer);
};
