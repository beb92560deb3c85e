#pragma once

#include "dalcs/DataAccess.h"

class AchievementDALC : public DALC<AchievementDALC, ServerPlugin::ACHIEVEMENT_DALC> {
  static void keepEarly(int action, const ServerObject& message);

 public:
  static constexpr Action GET_REWARD{1, "GET_REWARD"}, UPDATE_ACHIEVEMENT{2, "UPDATE_ACHIEVEMENT"};
  static inline DataAccess access{CLASS_ID, keepEarly};

  // Dispatches the updates that arrived before there was a listener.
  static void checkPending();
};

using AchievementDALCEvent = AchievementDALC;
