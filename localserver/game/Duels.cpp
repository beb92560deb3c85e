#include "localserver/game/Duels.h"

#include <algorithm>
#include <numeric>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/EventBoard.h"
#include "localserver/game/News.h"
#include "localserver/game/PetValues.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Residents.h"
#include "model/pet/PetTeam.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

constexpr std::size_t MAX_HISTORY_LENGTH = 50;

const Json* petOf(const Player& owner, int uid) {
  return findEntry(owner.state().at(CHARACTER_PETS), PET_UID, uid);
}

// The result of a fight for one of the players, with the points that both win or lose.
struct Result {
  bool won;
  int change, otherChange;
};

// Changes the player's points, adds the fight to the top of their history, and returns that entry.
Json addToHistory(const EventRun& run, const Player& player, const Player& other,
                  const Result& result) {
  Json& standing = run.editStanding(player);
  const int points = standing.at(EVENT_POINTS);
  const int change = std::max(result.change, -points);  // nobody falls below 0 points
  addTo(standing, EVENT_POINTS, change);

  const Json entry = {{EVENT_HISTORY_DATE, dateText(Loop::wallClock()) + " UTC"},
                      {EVENT_HISTORY_PLAYER_POINT_CHANGE, change},
                      {EVENT_HISTORY_ENEMY_NAME, other.state().at(CHARACTER_NAME)},
                      {EVENT_HISTORY_ENEMY_CHARID, other.id},
                      {EVENT_HISTORY_ENEMY_POINT_CHANGE, result.otherChange},
                      {EVENT_HISTORY_WINNER, result.won}};
  Json& history = standing.at(EVENT_HISTORY);
  history.insert(history.begin(), entry);
  if (history.size() > MAX_HISTORY_LENGTH) history.erase(history.size() - 1);
  return entry;
}

enum class Defense { HELD, LOST };

// Changes the defender's points, and notifies them. Only players who have entered the event can win
// or lose points as defenders.
void bookDefense(const EventRun& run, const Player& defender, const Player& attacker,
                 Defense outcome, const Stakes& stakes) {
  const bool isForPoints = stakes.enemyWin != 0 || stakes.enemyLose != 0;
  if (!run.hasEntered(defender) || !isForPoints) return;

  Result result{.won = false, .change = -stakes.enemyLose, .otherChange = stakes.win};
  if (outcome == Defense::HELD)
    result = {.won = true, .change = stakes.enemyWin, .otherChange = -stakes.lose};
  const Json entry = addToHistory(run, defender, attacker, result);

  const int change = entry.at(EVENT_HISTORY_PLAYER_POINT_CHANGE);
  tell(defender, {result.won ? Notice::GAUNTLET_WON : Notice::GAUNTLET_LOST, attacker,
                  std::to_string(std::abs(change))});
}

// The data needed to undo a recorded defeat.
struct Defeat {
  Json entry;  // in the player's history
  int streak;  // before the defeat
};

// Records a defeat. Returns what undoDefeat() needs.
Defeat bookDefeat(const EventRun& run, const Player& player, const Player& opponent,
                  const Stakes& stakes) {
  const Result result{.won = false, .change = -stakes.lose, .otherChange = stakes.enemyWin};
  const Json entry = addToHistory(run, player, opponent, result);
  Json& standing = run.editStanding(player);
  const int streak = standing.at(EVENT_STREAK);
  standing[EVENT_STREAK] = 0;
  addTo(standing, EVENT_LOSSES, 1);
  return {entry, streak};
}

void undoDefeat(const EventRun& run, const Player& player, const Defeat& defeat) {
  Json& standing = run.editStanding(player);
  Json& history = standing.at(EVENT_HISTORY);
  const auto entry = std::ranges::find(history, defeat.entry);
  if (entry != history.end()) history.erase(entry);

  const int change = defeat.entry.at(EVENT_HISTORY_PLAYER_POINT_CHANGE);
  addTo(standing, EVENT_POINTS, -change);
  addTo(standing, EVENT_LOSSES, -1);
  standing[EVENT_STREAK] = defeat.streak;
}

void bookVictory(const EventRun& run, const Player& player, const Player& opponent,
                 const Stakes& stakes) {
  Json& standing = run.editStanding(player);
  addTo(standing, EVENT_WINS, 1);
  addTo(standing, EVENT_STREAK, 1);
  addToHistory(run, player, opponent,
               {.won = true, .change = stakes.win, .otherChange = -stakes.enemyLose});
}

// A running battle, which has been recorded as a defeat.
struct Duel {
  std::string run;  // the run may no longer exist at the end of the battle
  const Player& opponent;
  Stakes stakes;
  Defeat defeat;
};

// Records a victory instead of the defeat. Returns the fields of the results.
Json winDuel(const EventRun& run, Player& player, const Duel& duel) {
  undoDefeat(run, player, duel.defeat);
  bookVictory(run, player, duel.opponent, duel.stakes);
  reportDeed(player, {.kind = Deed::BEAT_PLAYER});

  const pugi::xml_node event = run.definition();
  Json results = giveSpoils(
      run.server(), player,
      {.tables = event.attribute("loot").value(), .experience = event.attribute("exp").as_int()});
  results.update(eventStatsOf(run, player));
  return results;
}

// Called at the end of a battle. Returns the fields of the player's results, or null after a
// defeat.
Json endDuel(Server& server, const Duel& duel, const BattleEnd& end) {
  const std::optional<EventRun> run = EventRun::stored(server, duel.run);
  if (!run) return end.won ? Json::object() : Json();

  reportDeed(end.player, {.kind = Deed::FIGHT_IN_EVENT});
  const Defense defense = end.won ? Defense::LOST : Defense::HELD;
  if (!run->isOver()) bookDefense(*run, duel.opponent, end.player, defense, duel.stakes);
  if (!end.won) return nullptr;
  return winDuel(*run, end.player, duel);
}

}  // namespace

Lineup lineupOf(const Server& server, const Player& owner, int team, int size) {
  Lineup lineup{.owner = &owner, .uids = {}, .power = 0};
  const Json* saved = findEntry(owner.state().at(CHARACTER_TEAMS), TEAM_ID, team);
  if (!saved) return lineup;

  for (int uid : saved->at(TEAM_PET_UIDS)) {
    if (std::ssize(lineup.uids) == size) break;
    const Json* pet = petOf(owner, uid);
    const bool exists = pet && findPet(server, pet->at(PET_ID));
    if (!exists) continue;
    lineup.uids.push_back(uid);
    lineup.power += powerOf(statsOf(server, *pet, &owner));
  }
  return lineup;
}

int fullPowerOf(const Server& server, const Player& player, int size) {
  std::vector<int> powers;
  for (const Json& pet : player.state().at(CHARACTER_PETS))
    powers.push_back(powerOf(statsOf(server, pet, &player)));

  std::ranges::sort(powers, std::greater());
  const auto counted = std::min<std::size_t>(size, powers.size());
  return std::accumulate(powers.begin(), powers.begin() + counted, 0);
}

std::vector<Lineup> opponentsFor(const EventRun& run, const Player& player, int team, int size,
                                 double power) {
  Server& server = run.server();
  std::vector<Player*> others = residents(server);
  for (Player* entrant : run.entrants())
    if (!isResident(*entrant)) others.push_back(entrant);

  std::vector<Lineup> opponents;
  for (const Player* other : others) {
    if (other == &player) continue;
    Lineup lineup = lineupOf(server, *other, team, size);
    const auto isFull = [&] { return std::ssize(lineup.uids) == size; };
    if (!isFull()) lineup = lineupOf(server, *other, PetTeam::TYPE_ATTACK, size);
    // Residents may fight with fewer pets.
    const bool canFight = isFull() || (isResident(*other) && !lineup.uids.empty());
    if (canFight) opponents.push_back(std::move(lineup));
  }

  const auto distance = [&](const Lineup& opponent) { return std::abs(opponent.power - power); };
  std::ranges::stable_sort(opponents, {}, distance);
  return opponents;
}

Json publicPetsOf(const Server& server, const Lineup& lineup) {
  Json pets = Json::array();
  for (int uid : lineup.uids)
    if (const Json* pet = petOf(*lineup.owner, uid))
      pets.push_back(publicPet(server, *pet, *lineup.owner));
  return pets;
}

void forfeit(const EventRun& run, const Player& player, const Player& opponent,
             const Stakes& stakes) {
  bookDefeat(run, player, opponent, stakes);
  bookDefense(run, opponent, player, Defense::HELD, stakes);
}

void startDuel(Session& session, const EventRun& run, std::vector<Fighter> own,
               const Player& opponent, std::vector<Fighter> enemies, const Stakes& stakes,
               std::function<void(const EventRun& run, Player& player)> refund) {
  Server& server = session.server;
  const Duel duel{.run = run.key(),
                  .opponent = opponent,
                  .stakes = stakes,
                  .defeat = bookDefeat(run, *session.player, opponent, stakes)};

  const auto onEnd = [&server, duel](const BattleEnd& end) { return endDuel(server, duel, end); };
  const auto onCallOff = [&server, duel, refund = std::move(refund)](Player& player) {
    const std::optional<EventRun> run = EventRun::stored(server, duel.run);
    if (!run) return;
    undoDefeat(*run, player, duel.defeat);
    refund(*run, player);
  };
  startBattle(server, {.type = run.kind().battleType,
                       .keys = {{EVENT_ID, run.id()}},
                       .sides = {BattleSide::playedBy(session, {std::move(own)}),
                                 BattleSide::standingFor(opponent, {std::move(enemies)})},
                       .onEnd = onEnd,
                       .refund = onCallOff});
}

}  // namespace localserver
