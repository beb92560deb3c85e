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

BattleSide residentFor(Server& server, const Player& player) {
  const int own = strengthOf(server, player);
  const Player& nearest = *std::ranges::min(residents(server), {}, [&](const Player* each) {
    return std::abs(strengthOf(server, *each) - own);
  });
  return BattleSide::standingFor(nearest, {teamOf(server, nearest)});
}

bool hasTeam(const Session& session) try {
  return !teamOf(session.server, *session.player).empty();
} catch (const Refusal&) {
  return false;
}

BattleSide sideOf(Session& session) {
  return BattleSide::playedBy(session, {teamOf(session.server, *session.player)});
}

void match(Server& server) {
  std::vector<Session*> waiting;
  for (const Ref<Session>& session : server.sessions)
    if (session->queuedAt && !session->room && hasTeam(*session)) waiting.push_back(session.get());
  std::ranges::sort(waiting, {}, &Session::queuedAt);
  if (waiting.empty() || !server.battlesEnabled) return;
  const bool alone = waiting.size() == 1;
  if (alone && Loop::now() < *waiting[0]->queuedAt + TIMEOUT) return;

  const BattleSide second = alone ? residentFor(server, *waiting[0]->player) : sideOf(*waiting[1]);
  startBattle(server, {.type = BattleType::TYPE_PVP_LIVE,
                       .keys = {},
                       .sides = {sideOf(*waiting[0]), second},
                       .onEnd =
                           [&server](const BattleEnd& end) {
                             if (!end.won) return Json();
                             return giveSpoils(
                                 server, end.player,
                                 {.tables = "live", .experience = VICTORY_EXPERIENCE});
                           },
                       .turnSeconds = TURN_SECONDS});
}

Json enter(Session& session, const ServerObject&) {
  if (!session.staff) throw Refusal{ErrorCode::INCORRECT_PASSWORD};
  if (!session.server.battlesEnabled) throw Refusal{ErrorCode::BATTLES_DISABLED};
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
