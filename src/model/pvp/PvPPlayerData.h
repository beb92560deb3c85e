#pragma once

#include <optional>

#include "model/pet/PetData.h"

// The opponent that was found in a gauntlet, and what is at stake.
struct PvPPlayerData {
  int charID;
  std::string playerID, name;
  int level, rank;
  std::string guildInitials;
  PetList pets;
  int playerWinPoints, playerLosePoints, enemyWinPoints, enemyLosePoints;

  // None when the answer names nobody.
  static std::optional<PvPPlayerData> fromEsObject(const ServerObject& answer);
};
