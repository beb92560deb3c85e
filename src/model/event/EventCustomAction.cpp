/*
 * Builds the requests for actions that only some event types support, and turns the server's
 * replies into typed responses. The constructors of the request classes fill the shared
 * `request_`, which toEsObject() exposes. For a reply, fromEsob() looks up the pair of event type
 * and action in a table of functions, and the function found there constructs the matching
 * response class.
 */
#include "model/event/EventCustomAction.h"

#include <map>

#include "es/EsConstants.h"
#include "model/character/Reward.h"
#include "model/event/EventRef.h"
#include "model/gameanalytics/GameAnalytics.h"

using namespace EsConstants;

namespace {

using Response = std::shared_ptr<EventCustomActionResponse>;

// Wraps a constructor in a plain function, because C++ has no pointers to constructors and the
// table needs one pointer type for all responses.
template <class T>
Response create(const ServerObject& reply) {
  return std::make_shared<T>(reply);
}

using EventAndAction = std::pair<int, int>;

using ReadResponse = Response (*)(const ServerObject& reply);

// Returns the functions that read the responses to custom actions.
std::map<EventAndAction, ReadResponse> createCustomListeners() {
  using A = EventCustomAction;
  constexpr int arena = EventRef::EVENT_TYPE_ARENA, guild = EventRef::EVENT_TYPE_ARENA_GUILD;
  // A pair that isn't listed makes fromEsob() return null. For example, CUSTOM_EVENT_LEADERBOARD
  // works for the guild arena but not for the arena.
  return {{{arena, A::CUSTOM_REMOVE_COOLDOWN}, create<EventActionRemoveCooldownResponse>},
          {{arena, A::CUSTOM_POPULATE_LEADERBOARD}, create<EventCustomActionResponse>},
          {{guild, A::CUSTOM_REMOVE_COOLDOWN}, create<EventActionRemoveCooldownResponse>},
          {{guild, A::CUSTOM_POPULATE_LEADERBOARD}, create<EventCustomActionResponse>},
          {{guild, A::CUSTOM_EVENT_LEADERBOARD}, create<EventActionGuildLeaderboardResponse>}};
}

}  // namespace

EventCustomAction::EventCustomAction(int eventType, int customAction) {
  request_.setInteger(EVENT_TYPE, eventType).setInteger(EVENT_CUSTOM_ACTION, customAction);
}

EventActionRemoveCooldown::EventActionRemoveCooldown(int eventType, int petUID)
    : EventCustomAction(eventType, CUSTOM_REMOVE_COOLDOWN) {
  request_.setInteger(PET_UID, petUID);
}

EventActionGuildLeaderboard::EventActionGuildLeaderboard()
    : EventCustomAction(EventRef::EVENT_TYPE_ARENA_GUILD, CUSTOM_EVENT_LEADERBOARD) {}

EventCustomActionResponse::EventCustomActionResponse(const ServerObject& reply)
    : eventType(reply.getInteger(EVENT_TYPE)),
      customAction(reply.getInteger(EVENT_CUSTOM_ACTION)) {}

Response EventCustomActionResponse::fromEsob(const ServerObject& reply) {
  // This check comes first so that no response is constructed for a failed request. Otherwise, a
  // failed cooldown request would be tracked as a purchase.
  if (reply.has(ACTION_ERROR)) return nullptr;

  static const std::map<EventAndAction, ReadResponse> readers = createCustomListeners();
  const EventAndAction key(reply.getInteger(EVENT_TYPE), reply.getInteger(EVENT_CUSTOM_ACTION));
  const auto found = readers.find(key);
  if (found == readers.end()) return nullptr;

  const ReadResponse read = found->second;
  return read(reply);
}

EventActionRemoveCooldownResponse::EventActionRemoveCooldownResponse(const ServerObject& reply)
    : EventCustomActionResponse(reply) {
  // Constructing this response has side effects, so read each reply only once. A second call of
  // fromEsob() with the same reply would track the purchase again.
  creditTotals(reply);
  GameAnalytics::track(GameAnalyticsEventIDs::ARENA_COOLDOWN_PURCHASE);
}
