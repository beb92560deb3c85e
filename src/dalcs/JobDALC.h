/*
 * Sends the requests about jobs and questlines, and lets only one request for the next job be open
 * at a time.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"
#include "model/character/PlayerSession.h"

class JobDALC : public DALC<JobDALC, ServerPlugin::JOB_DALC> {
  // True from the moment getNextJob sends its request until a NEXT_JOB message arrives or the
  // session ends.
  static inline bool nextJobRequested_ = false;
  static inline const bool forgets_ = PlayerSession::onEnd([] { nextJobRequested_ = false; });

 public:
  static constexpr Action UPDATE_PROGRESS{1, "UPDATE_PROGRESS"}, GET_LOOT{2, "GET_LOOT"},
      LOAD_START_JOBS{3, "LOAD_START_JOBS"}, NEXT_JOB{4, "NEXT_JOB"},
      DAILY_JOB_RESET{5, "DAILY_JOB_RESET"}, SEEN_JOB{6}, COMPLETE_JOB{7},
      GET_QUESTLINE_LOOT{8, "GET_QUESTLINE_LOOT"}, JOB_SLIDEOUT{9, "JOB_SLIDEOUT"};
  // The content of the message isn't looked at, so any NEXT_JOB answer allows a new request.
  static inline DataAccess access{CLASS_ID, [](int action, const ServerObject&) {
                                    if (action == NEXT_JOB.code) nextJobRequested_ = false;
                                  }};

  static constexpr Sender<int> getLoot{GET_LOOT, EsConstants::JOB_ID};
  // Requests the next job, unless an earlier request is still unanswered.
  static void getNextJob() {
    if (nextJobRequested_) return;
    // Set before sending, so that a second call made meanwhile already finds it true.
    nextJobRequested_ = true;
    send(NEXT_JOB);
  }
  static constexpr Sender<> doDailyJobReset{DAILY_JOB_RESET};
  static constexpr Sender<int> doSeenJob{SEEN_JOB, EsConstants::JOB_ID};
  static constexpr Sender<int> doCompleteJob{COMPLETE_JOB, EsConstants::JOB_ID};
  static constexpr Sender<int> getQuestlineLoot{GET_QUESTLINE_LOOT, EsConstants::QUESTLINE_ID};
};

using JobDALCEvent = JobDALC;
