// The daily dungeon, in which players choose a challenge. Each battle uses up one attempt.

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

// Keys in a player's standing. The event has no ranking, so its points count the used attempts.
constexpr const char* CHALLENGE = "_challenge";
constexpr std::string_view ATTEMPTS = EVENT_POINTS;

pugi::xml_node challengeOf(const EventRun& run, int id) {
  return withId(run.definition().child("challenges"), id);
}

// Chooses a challenge for the next battle.
Json enter(Session& session, const EventRun& run, const ServerObject& request) {
  const Player& player = *session.player;
  const int id = request.getInteger(DAILY_DUNGEON_CHALLENGE_ID, 1);
  const pugi::xml_node challenge = challengeOf(run, id);
  if (!challenge) throw Refusal{ErrorCode::INVALID_EVENT};
  if (countStars(player) < challenge.attribute("minStars").as_int())
    throw Refusal{ErrorCode::DAILYDUNGEON_NOT_ENOUGH_STARS};

  Json& standing = run.editStanding(player);
  const int attempts = standing.at(ATTEMPTS);
  const int maxAttempts = run.definition().attribute("maxAttempts").as_int();
  if (attempts >= maxAttempts) throw Refusal{ErrorCode::EVENT_ERROR};
  standing[CHALLENGE] = id;
  return Json::object();
}

// Uses up an attempt, no matter how the battle ends. Returns the id of the chosen challenge.
int startAttempt(const EventRun& run, const Player& player) {
  Json& standing = run.editStanding(player);
  if (!standing.contains(CHALLENGE)) throw Refusal{ErrorCode::EVENT_ERROR};
  const int challenge = standing.at(CHALLENGE);
  standing.erase(CHALLENGE);
  addTo(standing, ATTEMPTS, 1);
  return challenge;
}

// Undoes startAttempt(), because the battle was cancelled.
void returnAttempt(Server& server, const std::string& runKey, int challenge, const Player& player) {
  const auto run = EventRun::stored(server, runKey);
  if (!run) return;
  Json& standing = run->editStanding(player);
  standing[CHALLENGE] = challenge;
  addTo(standing, ATTEMPTS, -1);
}

// Called at the end of a battle. Returns the fields of the results, or null after a defeat.
Json endBattle(const Server& server, const Spoils& spoils, const BattleEnd& end) {
  reportDeed(end.player, {.kind = Deed::FIGHT_IN_EVENT});
  if (!end.won) return nullptr;
  return giveSpoils(server, end.player, spoils);
}

// Returns the player's pets for the dungeon, in teams that fight one after the other.
Waves teamsOf(const EventRun& run, const Player& player) {
  Server& server = run.server();
  const Lineup pets = lineupOf(server, player, PetTeam::TYPE_DAILY_DUNGEON, run.teamSize());
  return inTeams(server, fightersOf(server, player, pets.uids));
}

// Starts the battle of the challenge that the player has chosen.
Json battle(Session& session, const EventRun& run, const ServerObject&) {
  Server& server = session.server;
  const Player& player = *session.player;
  const int id = startAttempt(run, player);
  const pugi::xml_node challenge = challengeOf(run, id);
  const Waves teams = teamsOf(run, player);

  const Spoils spoils{.tables = challenge.attribute("loot").value(),
                      .experience = challenge.attribute("exp").as_int()};
  const auto onEnd = [&server, spoils](const BattleEnd& end) {
    return endBattle(server, spoils, end);
  };
  const auto refund = [&server, key = run.key(), id](const Player& attacker) {
    returnAttempt(server, key, id, attacker);
  };
  startBattle(server,
              {.type = run.kind().battleType,
               .keys = {{EVENT_ID, run.id()}, {DAILY_DUNGEON_CHALLENGE_ID, id}},
               .sides = {BattleSide::playedBy(session, teams), {enemiesOf(server, challenge)}},
               .onEnd = onEnd,
               .refund = refund,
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
