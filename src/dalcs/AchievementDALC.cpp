#include "dalcs/AchievementDALC.h"

#include "model/character/PlayerSession.h"

namespace {

std::vector<ServerObject> pending;
const bool forgets = PlayerSession::onEnd([] { pending.clear(); });

}  // namespace

void AchievementDALC::keepEarly(const ServerObject& message) {
  if (access.has(UPDATE_ACHIEVEMENT)) return;
  pending.push_back(message);
}

void AchievementDALC::checkPending() {
  for (const ServerObject& message : std::exchange(pending, {})) parse(message);
}
