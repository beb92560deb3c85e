#pragma once

#include <memory>
#include <vector>

#include "model/leaderboard/LeaderboardData.h"

// A request that only some types of event have. A new one is a class here, and a row in
// createCustomListeners for its response.
class EventCustomAction {
 public:
  enum { CUSTOM_REMOVE_COOLDOWN, CUSTOM_POPULATE_LEADERBOARD, CUSTOM_EVENT_LEADERBOARD };

  EventCustomAction(int eventType, int customAction);
  const ServerObject& toEsObject() const { return request_; }

 protected:
  ServerObject request_;
};

// Buys a pet out of its rest in an arena.
struct EventActionRemoveCooldown : EventCustomAction {
  EventActionRemoveCooldown(int eventType, int petUID);
};

// Asks what each member has scored for the guild in its arena.
struct EventActionGuildLeaderboard : EventCustomAction {
  EventActionGuildLeaderboard();
};

struct EventCustomActionResponse {
  explicit EventCustomActionResponse(const ServerObject& reply);
  virtual ~EventCustomActionResponse() = default;

  // Of the class that answers the action. None for a refusal, which `ask` shows, and for an action
  // that the type of event does not have.
  static std::shared_ptr<EventCustomActionResponse> fromEsob(const ServerObject& reply);

  int eventType, customAction;
};

// Reading it gives the player the new balance: that is for `apply` of AskOptions.
struct EventActionRemoveCooldownResponse : EventCustomActionResponse {
  explicit EventActionRemoveCooldownResponse(const ServerObject& reply);
};

struct EventActionGuildLeaderboardResponse : EventCustomActionResponse {
  explicit EventActionGuildLeaderboardResponse(const ServerObject& reply)
      : EventCustomActionResponse(reply), leaderboard(LeaderboardData::listFromEsObject(reply)) {}

  std::vector<LeaderboardData> leaderboard;
};
