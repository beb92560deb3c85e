// The queue for live battles between two players. A player who waits alone for too long fights a
// resident.

#include <algorithm>

#include "dalcs/PvPDALC.h"
#include "localserver/game/Battles.h"
#include "localserver/game/PetValues.h"
#include "localserver/game/Residents.h"
#include "model/battle/BattleType.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "runtime/core/Loop.h"

namespace localserver {

namespace {

constexpr double TIMEOUT = 10'000;  // milliseconds until a resident becomes the opponent
// Turns are limited, because players can't quit while they wait for the opponent.
constexpr double TURN_SECONDS = 60;
constexpr int VICTORY_EXPERIENCE = 100;

std::vector<Fighter> teamOf(const Server& server, const Player& player) {
  return fightersOf(server, player, PetTeam::TYPE_PVP);
}

int strengthOf(const Server& server, const Player& player) {
  int sum = 0;
  for (const Fighter& pet : teamOf(server, player)) sum += powerOf(pet.stats);
  return sum;
}

// Returns the resident whose team is nearest in strength to the player's.
BattleSide residentFor(Server& server, const Player& player) {
  const int strength = strengthOf(server, player);
  const auto difference = [&](const Player* resident) {
    return std::abs(strengthOf(server, *resident) - strength);
  };
  const Player& nearest = *std::ranges::min(residents(server), {}, difference);
  return BattleSide::standingFor(nearest, {teamOf(server, nearest)});
}

bool hasTeam(const Session& session) {
  try {
    return !teamOf(session.server, *session.player).empty();
  } catch (const Refusal&) {
    return false;  // the player has no such team
  }
}

BattleSide sideOf(Session& session) {
  return BattleSide::playedBy(session, {teamOf(session.server, *session.player)});
}

// Returns the players in the queue who can fight now, starting with the one who has waited longest.
std::vector<Session*> waitingSessions(const Server& server) {
  std::vector<Session*> waiting;
  for (const Ref<Session>& session : server.sessions) {
    const bool isWaiting = session->queuedAt && !session->room;
    if (isWaiting && hasTeam(*session)) waiting.push_back(session.get());
  }
  std::ranges::sort(waiting, {}, &Session::queuedAt);
  return waiting;
}

// Starts a battle between the first two players in the queue, or between a player who has waited
// too long and a resident.
void match(Server& server) {
  const std::vector<Session*> waiting = waitingSessions(server);
  if (waiting.empty() || !server.battlesEnabled) return;
  Session& first = *waiting[0];
  const bool isAlone = waiting.size() == 1;
  if (isAlone && Loop::now() < *first.queuedAt + TIMEOUT) return;

  const BattleSide opponent = isAlone ? residentFor(server, *first.player) : sideOf(*waiting[1]);
  const Spoils spoils{.tables = "live", .experience = VICTORY_EXPERIENCE};
  const auto onEnd = [&server, spoils](const BattleEnd& end) {
    return end.won ? giveSpoils(server, end.player, spoils) : Json();
  };
  startBattle(server, {.type = BattleType::TYPE_PVP_LIVE,
                       .keys = {},
                       .sides = {sideOf(first), opponent},
                       .onEnd = onEnd,
                       .turnSeconds = TURN_SECONDS});
}

// Puts the player into the queue. Only staff members can use it, who have entered a second
// password.
Json enter(Session& session, const ServerObject&) {
  if (!session.staff) throw Refusal{ErrorCode::INCORRECT_PASSWORD};
  if (!session.server.battlesEnabled) throw Refusal{ErrorCode::BATTLES_DISABLED};
  // There is no error code for players who are still in a battle.
  if (mustFinishBattle(*session.player)) throw Refusal{ErrorCode::ALREADY_IN_QUEUE};
  if (!hasTeam(session)) throw Refusal{ErrorCode::NOT_ENOUGH_TEAM_PETS};

  session.queuedAt = Loop::now();
  return Json::object();
}

Json leave(Session& session, const ServerObject&) {
  session.queuedAt.reset();
  return Json::object();
}

const Answers answers{{ServerPlugin::PVP_DALC, PvPDALC::QUEUE_ENTER, enter},
                      {ServerPlugin::PVP_DALC, PvPDALC::QUEUE_LEAVE, leave}};
const Hooks hooks{{.eachSecond = match}};

}  // namespace

}  // namespace localserver
