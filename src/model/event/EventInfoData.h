#pragma once

#include <vector>

#include "es/ServerObject.h"

// How the player stands in one run of an event, for its card.
struct EventInfoData {
  int eventType = 0, eventID = 0;  // the id is that of the run
  int rank = 0;                    // a place; -1 to -100 the best so many per cent; below that none
  int points = 0;
  bool paid = false;  // the entry fee
  int streak = 0;
  double multiplier = 1;
  bool dataReceived = false;  // the streak and the multiplier are known

  static std::vector<EventInfoData> fromEsObjectList(const ServerObject& answer);
  // Takes over rank and points from an answer, unless that is about something else.
  void updateFromEsObject(const ServerObject& answer);
};
