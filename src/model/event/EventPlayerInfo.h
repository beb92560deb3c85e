#pragma once

#include <optional>
#include <string>

#include "es/ServerObject.h"

// The player's standing in one event. Without a rank the server knows none.
struct EventPlayerInfo {
  int rank = 0;
  int points = 0;
  int guildPoints = -1;  // -1 where guilds score none
  int streak = 0, wins = 0, losses = 0;
  bool isPercent = false;  // the rank is a percentile, not a place

  static std::optional<EventPlayerInfo> fromEsObject(const ServerObject& object);
  // From an answer about one event, where there may be points without a rank.
  static EventPlayerInfo fromStats(const ServerObject& answer);
};

// A multiplier travels as a float: 1.1 is not to read 1.100000023841858.
std::string multiplierText(double multiplier);
