#pragma once

#include <vector>

#include "es/ServerObject.h"

// The player's status in one run of an event, for the event's card.
struct EventInfoData {
  int eventType = 0, eventID = 0;  // `eventID` is the id of the run
  // The player's rank. A negative rank is a percentage: -5 means that the player is among the top 5
  // per cent. Values below -100 mean that there is no rank.
  int rank = 0;
  int points = 0;
  bool paid = false;  // whether the entry fee was paid
  int streak = 0;
  double multiplier = 1;
  bool dataReceived = false;  // whether the streak and the multiplier are known

  static std::vector<EventInfoData> fromEsObjectList(const ServerObject& answer);
  // Updates the rank and the points, unless the answer is about another event.
  void updateFromEsObject(const ServerObject& answer);
};
