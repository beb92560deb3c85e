// The daily dungeon, which uses the event's points to count the player's attempts.

#include "es/EsConstants.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Duels.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Record.h"
#include "model/battle/BattleType.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventRef.h"
#include "model/pet/PetTeam.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr const char* CHALLENGE = "_challenge";  // key in a player's standing

pugi::xml_node challengeOf(const EventRun& run, int id) {
  return withId(run.definition().child("challenges"), id);
}

Json enter(Session& session, const EventRun& run, const ServerObject& request) {
  const int id = request.getInteger(DAILY_DUNGEON_CHALLENGE_ID, 1);
  const pugi::xml_node challenge = challengeOf(run, id);
  if (!challenge) throw Refusal{ErrorCode::INVALID_EVENT};
  if (countStars(*session.player) < challenge.attribute("minStars").as_int())
    throw Refusal{ErrorCode::DAILYDUNGEON_NOT_ENOUGH_STARS};
  Json& standing = run.editStanding(*session.player);
  if (standing.at(EVENT_POINTS) >= run.definition().attribute("maxAttempts").as_int())
    throw Refusal{ErrorCode::EVENT_ERROR};
  standing[CHALLENGE] = id;
  return Json::object();
}

// The battle uses up an attempt when it starts, no matter how it ends.
Json battle(Session& session, const EventRun& run, const ServerObject&) {
  Server& server = session.server;
  Json& standing = run.editStanding(*session.player);
  const int id = standing.value(CHALLENGE, 0);
  if (!standing.erase(CHALLENGE)) throw Refusal{ErrorCode::EVENT_ERROR};
  addTo(standing, EVENT_POINTS, 1);

  const pugi::xml_node challenge = challengeOf(run, id);
  const Lineup own = lineupOf(server, *session.player, PetTeam::TYPE_DAILY_DUNGEON, run.teamSize());
  const int type = run.kind().battleType;
  const auto onEnd = [&server, loot = std::string(challenge.attribute("loot").value()),
                      exp = challenge.attribute("exp").as_int()](const BattleEnd& end) {
    reportDeed(end.player, {.kind = Deed::FIGHT_IN_EVENT});
    return end.won ? giveSpoils(server, end.player, {.tables = loot, .experience = exp}) : Json();
  };
  startBattle(server,
              {.type = type,
               .keys = {{EVENT_ID, run.id()}, {DAILY_DUNGEON_CHALLENGE_ID, id}},
               .sides = {BattleSide::playedBy(
                             session, inTeams(server, fightersOf(server, *own.owner, own.uids))),
                         BattleSide{enemiesOf(server, challenge)}},
               .onEnd = onEnd,
               .refund =
                   [&server, key = run.key(), id](const Player& player) {
                     const auto run = EventRun::stored(server, key);
                     if (!run) return;
                     run->editStanding(player)[CHALLENGE] = id;
                     addTo(run->editStanding(player), EVENT_POINTS, -1);
                   },
               .mayRevive = true});
  return Json::object();
}

const EventKinds kinds{{.type = EventRef::EVENT_TYPE_DAILY_DUNGEON,
                        .link = "dailydungeon",
                        .book = "DailyDungeonEventBook.xml",
                        .battleType = BattleType::TYPE_DAILY_DUNGEON,
                        .closed = ErrorCode::NO_CURRENT_DAILYDUNGEON_EVENT,
                        .enter = enter,
                        .battle = battle}};

}  // namespace

}  // namespace localserver
