/*
 * Reads the player's results in an event from server replies, and formats multipliers. A negative
 * rank is split into a positive number and a flag, so -5 becomes rank 5 with `isPercent` set.
 * fromStats() builds on fromEsObject() and fills in for a missing rank.
 */
#include "model/event/EventPlayerInfo.h"

#include <charconv>
#include <cmath>

#include "es/EsConstants.h"
#include "runtime/core/Numbers.h"

std::optional<EventPlayerInfo> EventPlayerInfo::fromEsObject(const ServerObject& object) {
  if (!object.has(EsConstants::EVENT_RANK)) return {};

  // The server sends percentages as negative numbers.
  const int rank = object.getInteger(EsConstants::EVENT_RANK);
  const double withoutSign = std::fabs(rank);  // a double, because -INT_MIN doesn't fit into an int
  return EventPlayerInfo{.rank = toInt(withoutSign),
                         .points = object.getInteger(EsConstants::EVENT_POINTS),
                         .guildPoints = object.getInteger(EsConstants::EVENT_GUILD_POINTS, -1),
                         .streak = object.getInteger(EsConstants::EVENT_STREAK),
                         .wins = object.getInteger(EsConstants::EVENT_WINS),
                         .losses = object.getInteger(EsConstants::EVENT_LOSSES),
                         .isPercent = rank < 0};
}

EventPlayerInfo EventPlayerInfo::fromStats(const ServerObject& answer) {
  // Without a rank, the result keeps the points and has rank 0 as a percentage.
  return fromEsObject(answer).value_or(EventPlayerInfo{
      .points = answer.getInteger(EsConstants::EVENT_POINTS, 0), .isPercent = true});
}

std::string multiplierText(double multiplier) {
  char text[32];
  // to_chars() writes no terminating null, so the string is built from the start and the returned
  // end pointer.
  return {text, std::to_chars(text, std::end(text), static_cast<float>(multiplier)).ptr};
}
