/*
 * Holds achievement updates that arrive while nothing listens for them, and parses them again in
 * order of arrival once a player has logged in.
 */
#include "dalcs/AchievementDALC.h"

#include "model/character/PlayerSession.h"

namespace {

std::vector<ServerObject> pending;
// Updates still held when a session ends are dropped, so they can't reach the next player.
const bool forgets = PlayerSession::onEnd([] { pending.clear(); });

}  // namespace

void AchievementDALC::keepEarly(int action, const ServerObject& message) {
  const bool isUpdate = action == UPDATE_ACHIEVEMENT.code;
  const bool hasListener = access.has(Name(UPDATE_ACHIEVEMENT));
  if (isUpdate && !hasListener) pending.push_back(message);
}

void AchievementDALC::checkPending() {
  // Empty the list first, because parse() may add the messages again.
  const std::vector<ServerObject> messages = std::exchange(pending, {});
  for (const ServerObject& message : messages) parse(message);
}
