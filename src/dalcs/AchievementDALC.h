#pragma once

#include "dalcs/DataAccess.h"

class AchievementDALC : public DALC<AchievementDALC> {
  static void keepEarly(int action, const ServerObject& message);

 public:
  // The player's achievements listen to their updates for as long as they exist.
  static constexpr DALCAction GET_REWARD{1, "GET_REWARD"},
      UPDATE_ACHIEVEMENT{2, "UPDATE_ACHIEVEMENT"};
  static inline DataAccess access{ServerPlugin::ACHIEVEMENT_DALC, keepEarly};

  // Raises the updates that came before anybody listened.
  static void checkPending();
};

using AchievementDALCEvent = AchievementDALC;
