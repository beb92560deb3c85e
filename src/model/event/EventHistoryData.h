#pragma once

#include <string>
#include <vector>

#include "es/ServerObject.h"

// A past fight of the player in a gauntlet.
struct EventHistoryData {
  double createDate;
  int playerPointChange;
  std::string enemyName;
  int enemyCharID, enemyPointChange;
  bool winner;  // the player

  static std::vector<EventHistoryData> listFromEsObject(const ServerObject& answer);
};
