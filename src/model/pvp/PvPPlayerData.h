#pragma once

#include <optional>

#include "model/pet/PetData.h"

// An opponent in a gauntlet, and the points that both sides can win or lose.
struct PvPPlayerData {
  int charID;
  std::string playerID, name;
  int level, rank;
  std::string guildInitials;
  PetList pets;
  int playerWinPoints, playerLosePoints, enemyWinPoints, enemyLosePoints;

  // Returns std::nullopt if the answer contains no opponent.
  static std::optional<PvPPlayerData> fromEsObject(const ServerObject& answer);
};
