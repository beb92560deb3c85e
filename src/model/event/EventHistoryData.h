#pragma once

#include <string>
#include <vector>

#include "es/ServerObject.h"

// The result of a past fight in a gauntlet.
struct EventHistoryData {
  double createDate;
  int playerPointChange;
  std::string enemyName;
  int enemyCharID, enemyPointChange;
  bool winner;  // true if the player won

  static std::vector<EventHistoryData> listFromEsObject(const ServerObject& answer);
};
