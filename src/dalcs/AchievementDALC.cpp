#include "dalcs/AchievementDALC.h"

#include "model/character/PlayerSession.h"

namespace {

std::vector<ServerObject> pending;
const bool forgets = PlayerSession::onEnd([] { pending.clear(); });

}  // namespace

void AchievementDALC::keepEarly(int action, const ServerObject& message) {
  if (action == UPDATE_ACHIEVEMENT.code && !access.has(Name(UPDATE_ACHIEVEMENT)))
    pending.push_back(message);
}

void AchievementDALC::checkPending() {
  for (const ServerObject& message : std::exchange(pending, {})) parse(message);
}
