/*
 * Sends the requests to enter and leave the player versus player queue; neither has arguments, so
 * each Sender holds only its action.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class PvPDALC : public DALC<PvPDALC, ServerPlugin::PVP_DALC> {
 public:
  static constexpr Action QUEUE_ENTER{0, "QUEUE_ENTER"}, QUEUE_LEAVE{1, "QUEUE_LEAVE"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<> doQueueEnter{QUEUE_ENTER};
  static constexpr Sender<> doQueueLeave{QUEUE_LEAVE};
};

using PvPDALCEvent = PvPDALC;
