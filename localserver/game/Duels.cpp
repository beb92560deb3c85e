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

void addToHistory(Json& standing, const Json& entry) {
  Json& history = standing.at(EVENT_HISTORY);
  history.insert(history.begin(), entry);  // the newest fight comes first
  if (history.size() > MAX_HISTORY_LENGTH) history.erase(history.size() - 1);
}

// Changes the player's points, and adds the fight to their history. Returns the new entry.
Json bookResult(const EventRun& run, const Player& player, const Player& other,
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
  addToHistory(standing, entry);
  return entry;
}

enum class Defense { HELD, LOST };

// Returns the result for the defender, who is the "enemy" in the stakes.
Result resultFor(Defense outcome, const Stakes& stakes) {
  if (outcome == Defense::HELD)
    return {.won = true, .change = stakes.enemyWin, .otherChange = -stakes.lose};
  return {.won = false, .change = -stakes.enemyLose, .otherChange = stakes.win};
}

// Changes the defender's points, and notifies them. Only players who have entered the event can win
// or lose points as defenders.
void bookDefense(const EventRun& run, const Player& defender, const Player& attacker,
                 Defense outcome, const Stakes& stakes) {
  const bool isForPoints = stakes.enemyWin != 0 || stakes.enemyLose != 0;
  if (!run.hasEntered(defender) || !isForPoints) return;

  const Json entry = bookResult(run, defender, attacker, resultFor(outcome, stakes));
  const int change = entry.at(EVENT_HISTORY_PLAYER_POINT_CHANGE);
  tell(defender, {outcome == Defense::HELD ? Notice::GAUNTLET_WON : Notice::GAUNTLET_LOST, attacker,
                  std::to_string(std::abs(change))});
}

// The data needed to undo a recorded defeat.
struct Defeat {
  Json entry;  // in the player's history
  int streak;  // before the defeat
};

// Subtracts the lost points, and records the defeat. Returns what undoDefeat() needs.
Defeat bookDefeat(const EventRun& run, const Player& player, const Player& opponent,
                  const Stakes& stakes) {
  const Json entry =
      bookResult(run, player, opponent,
                 {.won = false, .change = -stakes.lose, .otherChange = stakes.enemyWin});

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
  bookResult(run, player, opponent,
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
  if (run) {
    reportDeed(end.player, {.kind = Deed::FIGHT_IN_EVENT});
    // The opponent was the defender.
    const Defense defense = end.won ? Defense::LOST : Defense::HELD;
    if (!run->isOver()) bookDefense(*run, duel.opponent, end.player, defense, duel.stakes);
  }

  if (!end.won) return nullptr;
  if (!run) return Json::object();  // the run no longer exists, so there are no rewards
  return winDuel(*run, end.player, duel);
}

// Called if the battle is cancelled. `refund` returns any other costs.
void cancelDuel(Server& server, const Duel& duel, Player& player,
                const std::function<void(const EventRun& run, Player& player)>& refund) {
  const std::optional<EventRun> run = EventRun::stored(server, duel.run);
  if (!run) return;
  undoDefeat(*run, player, duel.defeat);
  refund(*run, player);
}

// Returns the pets that defend for a player who is attacked: the saved team if it is full, and
// otherwise the campaign's team. Returns nothing if that has too few pets.
std::optional<Lineup> defendersOf(const Server& server, const Player& owner, int team, int size) {
  Lineup saved = lineupOf(server, owner, team, size);
  if (std::ssize(saved.uids) == size) return saved;

  Lineup campaignTeam = lineupOf(server, owner, PetTeam::TYPE_ATTACK, size);
  const int smallest = isResident(owner) ? 1 : size;  // residents may fight with fewer pets
  if (std::ssize(campaignTeam.uids) < smallest) return {};
  return campaignTeam;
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

int powerOfStrongest(int count, const Server& server, const Player& player) {
  std::vector<int> powers;
  for (const Json& pet : player.state().at(CHARACTER_PETS))
    powers.push_back(powerOf(statsOf(server, pet, &player)));

  std::ranges::sort(powers, std::greater());
  const auto counted = std::min<std::size_t>(count, powers.size());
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
    if (const auto defenders = defendersOf(server, *other, team, size))
      opponents.push_back(*defenders);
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
  // Players who leave the battle keep this defeat. A victory replaces it.
  const Defeat defeat = bookDefeat(run, *session.player, opponent, stakes);
  const Duel duel{.run = run.key(), .opponent = opponent, .stakes = stakes, .defeat = defeat};

  const auto onEnd = [&server, duel](const BattleEnd& end) { return endDuel(server, duel, end); };
  const auto onCancelled = [&server, duel, refund = std::move(refund)](Player& player) {
    cancelDuel(server, duel, player, refund);
  };
  startBattle(server, {.type = run.kind().battleType,
                       .keys = {{EVENT_ID, run.id()}},
                       .sides = {BattleSide::playedBy(session, {std::move(own)}),
                                 BattleSide::standingFor(opponent, {std::move(enemies)})},
                       .onEnd = onEnd,
                       .refund = onCancelled});
}

}  // namespace localserver
