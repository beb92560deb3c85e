/*
 * Converts the list of past fights in a server reply into records, in the order in which
 * eachObject() visits them.
 */
#include "model/event/EventHistoryData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "utility/Dates.h"

using namespace EsConstants;

std::vector<EventHistoryData> EventHistoryData::listFromEsObject(const ServerObject& answer) {
  std::vector<EventHistoryData> fights;
  eachObject(answer, EVENT_HISTORY, [&](const ServerObject& fight) {
    // C++ requires these initializers to follow the order of the fields in the struct, so move a
    // field in both places.
    fights.push_back({.createDate = Util::parseDate(fight.getString(EVENT_HISTORY_DATE)),
                      .playerPointChange = fight.getInteger(EVENT_HISTORY_PLAYER_POINT_CHANGE),
                      .enemyName = fight.getString(EVENT_HISTORY_ENEMY_NAME),
                      .enemyCharID = fight.getInteger(EVENT_HISTORY_ENEMY_CHARID),
                      .enemyPointChange = fight.getInteger(EVENT_HISTORY_ENEMY_POINT_CHANGE),
                      .winner = fight.getBoolean(EVENT_HISTORY_WINNER)});
  });
  return fights;
}
