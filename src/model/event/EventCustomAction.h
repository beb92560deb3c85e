#pragma once

#include <memory>
#include <vector>

#include "model/leaderboard/LeaderboardData.h"

// A request that only some types of events support. To add one, derive a class from this one and
// add the response to createCustomListeners().
class EventCustomAction {
 public:
  enum { CUSTOM_REMOVE_COOLDOWN, CUSTOM_POPULATE_LEADERBOARD, CUSTOM_EVENT_LEADERBOARD };

  EventCustomAction(int eventType, int customAction);
  const ServerObject& toEsObject() const { return request_; }

 protected:
  ServerObject request_;
};

// Pays to end a pet's cooldown in an arena.
struct EventActionRemoveCooldown : EventCustomAction {
  EventActionRemoveCooldown(int eventType, int petUID);
};

// Requests the points that each guild member has scored in the guild arena.
struct EventActionGuildLeaderboard : EventCustomAction {
  EventActionGuildLeaderboard();
};

struct EventCustomActionResponse {
  explicit EventCustomActionResponse(const ServerObject& reply);
  virtual ~EventCustomActionResponse() = default;

  // Returns the response to a custom action, or null if the request failed or the event type
  // doesn't support the action.
  static std::shared_ptr<EventCustomActionResponse> fromEsob(const ServerObject& reply);

  int eventType, customAction;
};

// Create this in the `apply` handler of AskOptions, because the constructor also updates the
// player's gold and diamonds.
struct EventActionRemoveCooldownResponse : EventCustomActionResponse {
  explicit EventActionRemoveCooldownResponse(const ServerObject& reply);
};

struct EventActionGuildLeaderboardResponse : EventCustomActionResponse {
  explicit EventActionGuildLeaderboardResponse(const ServerObject& reply)
      : EventCustomActionResponse(reply), leaderboard(LeaderboardData::listFromEsObject(reply)) {}

  std::vector<LeaderboardData> leaderboard;
};
