#include "dalcs/AchievementDALC.h"

#include "dalcs/CharacterDALC.h"

namespace {

std::vector<ServerObject> pending;

// The next log-in may be somebody else's.
void forgetWithTheSession() {
  [[maybe_unused]] static const bool listening = [] {
    const auto forget = [] { pending.clear(); };
    ServerPlugin::engine().on(event::connectionClosed, nullptr, forget);
    CharacterDALC::on(CharacterDALCEvent::LOGOUT, nullptr, forget);
    return true;
  }();
}

}  // namespace

void AchievementDALC::keepEarly(const ServerObject& message) {
  if (access.has(UPDATE_ACHIEVEMENT)) return;
  forgetWithTheSession();
  pending.push_back(message);
}

void AchievementDALC::checkPending() {
  for (const ServerObject& message : std::exchange(pending, {})) parse(message);
}
