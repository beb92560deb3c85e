/*
 * Sends the two leaderboard requests, one for a list and one for an event's board.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class LeaderboardDALC : public DALC<LeaderboardDALC, ServerPlugin::LEADERBOARD_DALC> {
 public:
  static constexpr Action GET_LIST{1, "GET_LIST"}, GET_LEADERBOARD{2, "GET_LEADERBOARD"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<int> doGetList{GET_LIST, EsConstants::LEADERBOARD_TYPE};
  /* Three integers in a fixed order: event type, event id, character id. */
  static constexpr Sender<int, int, int> doGetLeaderboard{
      GET_LEADERBOARD, EsConstants::EVENT_TYPE, EsConstants::EVENT_ID, EsConstants::CHARACTER_ID};
};

using LeaderboardDALCEvent = LeaderboardDALC;
