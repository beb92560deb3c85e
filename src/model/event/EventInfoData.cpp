/*
 * Reads the player's status in event runs from server replies. fromEsObjectList() creates the
 * entries, and updateFromEsObject() refreshes one of them but keeps its fee status, streak and
 * multiplier.
 */
#include "model/event/EventInfoData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"

using namespace EsConstants;

std::vector<EventInfoData> EventInfoData::fromEsObjectList(const ServerObject& answer) {
  std::vector<EventInfoData> list;
  eachObject(answer, EVENT_OBJ, [&](const ServerObject& event) {
    list.push_back({.eventType = event.getInteger(EVENT_TYPE),
                    .eventID = event.getInteger(EVENT_ID),
                    .rank = event.getInteger(EVENT_RANK, 0),
                    .points = event.getInteger(EVENT_POINTS, 0),
                    .paid = event.getBoolean(EVENT_ENTRY_PAID, false),
                    .streak = event.getInteger(EVENT_STREAK, 0),
                    .multiplier = event.getNumber(EVENT_MULTIPLIER, 1),
                    .dataReceived = event.has(EVENT_STREAK)});
  });
  return list;
}

void EventInfoData::updateFromEsObject(const ServerObject& answer) {
  // An answer without a type or id counts as a match, because the default is this entry's own
  // value. A mismatch leaves the entry unchanged.
  if (answer.getInteger(EVENT_TYPE, eventType) != eventType) return;
  if (answer.getInteger(EVENT_ID, eventID) != eventID) return;
  points = answer.getInteger(EVENT_POINTS);
  rank = answer.getInteger(EVENT_RANK, 0);
}
