#pragma once

#include <optional>
#include <string>

#include "es/ServerObject.h"

// The player's results in one event.
struct EventPlayerInfo {
  int rank = 0;
  int points = 0;
  int guildPoints = -1;  // -1 if guilds can't score points
  int streak = 0, wins = 0, losses = 0;
  bool isPercent = false;  // true if `rank` is a percentage

  // Returns nullopt if the object contains no rank.
  static std::optional<EventPlayerInfo> fromEsObject(const ServerObject& object);
  // Reads an answer about a single event, which may contain points but no rank.
  static EventPlayerInfo fromStats(const ServerObject& answer);
};

// Formats a multiplier with the precision of a float. Otherwise, 1.1 would be shown as
// 1.100000023841858.
std::string multiplierText(double multiplier);
