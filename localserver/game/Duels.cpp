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

// Changes the player's points, adds the fight to the top of their history, and returns that entry.
Json addToHistory(const EventRun& run, const Player& player, const Player& other, bool won,
                  int change, int otherChange) {
  Json& standing = run.editStanding(player);
  change = std::max(change, -standing.at(EVENT_POINTS).get<int>());
  addTo(standing, EVENT_POINTS, change);
  Json& history = standing.at(EVENT_HISTORY);
  if (history.size() >= MAX_HISTORY_LENGTH) history.erase(history.size() - 1);
  return *history.insert(history.begin(),
                         Json{{EVENT_HISTORY_DATE, dateText(Loop::wallClock()) + " UTC"},
                              {EVENT_HISTORY_PLAYER_POINT_CHANGE, change},
                              {EVENT_HISTORY_ENEMY_NAME, other.state().at(CHARACTER_NAME)},
                              {EVENT_HISTORY_ENEMY_CHARID, other.id},
                              {EVENT_HISTORY_ENEMY_POINT_CHANGE, otherChange},
                              {EVENT_HISTORY_WINNER, won}});
}

// Only players who have entered the event can win or lose points as defenders.
void bookDefense(const EventRun& run, const Player& defender, const Player& attacker, bool held,
                 const Stakes& stakes) {
  if (!run.hasEntered(defender) || !(stakes.enemyWin || stakes.enemyLose)) return;
  const int change =
      addToHistory(run, defender, attacker, held, held ? stakes.enemyWin : -stakes.enemyLose,
                   held ? -stakes.lose : stakes.win)
          .at(EVENT_HISTORY_PLAYER_POINT_CHANGE);
  tell(defender, {held ? Notice::GAUNTLET_WON : Notice::GAUNTLET_LOST, attacker,
                  std::to_string(std::abs(change))});
}

// The data needed to undo a recorded defeat.
struct Defeat {
  Json entry;
  int streak;
};

Defeat bookDefeat(const EventRun& run, const Player& player, const Player& opponent,
                  const Stakes& stakes) {
  const Json entry = addToHistory(run, player, opponent, false, -stakes.lose, stakes.enemyWin);
  Json& standing = run.editStanding(player);
  addTo(standing, EVENT_LOSSES, 1);
  return {entry, std::exchange(standing.at(EVENT_STREAK), 0)};
}

void undoDefeat(const EventRun& run, const Player& player, const Defeat& defeat) {
  Json& standing = run.editStanding(player);
  Json& history = standing.at(EVENT_HISTORY);
  if (const auto entry = std::find(history.begin(), history.end(), defeat.entry);
      entry != history.end())
    history.erase(entry);
  addTo(standing, EVENT_POINTS, -defeat.entry.at(EVENT_HISTORY_PLAYER_POINT_CHANGE).get<int>());
  addTo(standing, EVENT_LOSSES, -1);
  standing[EVENT_STREAK] = defeat.streak;
}

void bookVictory(const EventRun& run, const Player& player, const Player& opponent,
                 const Stakes& stakes) {
  Json& standing = run.editStanding(player);
  addTo(standing, EVENT_WINS, 1);
  addTo(standing, EVENT_STREAK, 1);
  addToHistory(run, player, opponent, true, stakes.win, -stakes.enemyLose);
}

}  // namespace

Lineup lineupOf(const Server& server, const Player& owner, int team, int size) {
  Lineup lineup{&owner, {}, 0};
  const Json* saved = findEntry(owner.state().at(CHARACTER_TEAMS), TEAM_ID, team);
  for (int uid : saved ? saved->at(TEAM_PET_UIDS) : Json::array()) {
    const Json* pet = petOf(owner, uid);
    if (!pet || !findPet(server, pet->at(PET_ID)) || std::ssize(lineup.uids) == size) continue;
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
  powers.resize(std::min<std::size_t>(size, powers.size()));
  return std::accumulate(powers.begin(), powers.end(), 0);
}

std::vector<Lineup> opponentsFor(const EventRun& run, const Player& player, int team, int size,
                                 double power) {
  Server& server = run.server();
  std::vector<Player*> others = residents(server);
  std::ranges::copy_if(run.entrants(), std::back_inserter(others),
                       [](const Player* one) { return !isResident(*one); });
  std::vector<Lineup> all;
  for (const Player* other : others) {
    if (other == &player) continue;
    Lineup lineup = lineupOf(server, *other, team, size);
    if (std::ssize(lineup.uids) < size)
      lineup = lineupOf(server, *other, PetTeam::TYPE_ATTACK, size);
    if (std::ssize(lineup.uids) == size || (isResident(*other) && !lineup.uids.empty()))
      all.push_back(std::move(lineup));
  }
  std::ranges::stable_sort(all, {}, [=](const Lineup& one) { return std::abs(one.power - power); });
  return all;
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
  bookDefense(run, opponent, player, true, stakes);
}

void startDuel(Session& session, const EventRun& run, std::vector<Fighter> own,
               const Player& opponent, std::vector<Fighter> enemies, const Stakes& stakes,
               std::function<void(const EventRun& run, Player& player)> refund) {
  Server& server = session.server;
  const Defeat defeat = bookDefeat(run, *session.player, opponent, stakes);
  const auto onEnd = [&server, &opponent, key = run.key(), stakes, defeat](const BattleEnd& end) {
    const std::optional<EventRun> run = EventRun::stored(server, key);
    if (!run) return end.won ? Json::object() : Json();
    reportDeed(end.player, {.kind = Deed::FIGHT_IN_EVENT});
    if (!run->isOver()) bookDefense(*run, opponent, end.player, !end.won, stakes);
    if (!end.won) return Json();
    undoDefeat(*run, end.player, defeat);
    bookVictory(*run, end.player, opponent, stakes);
    reportDeed(end.player, {.kind = Deed::BEAT_PLAYER});
    const pugi::xml_node event = run->definition();
    Json results = giveSpoils(
        server, end.player,
        {.tables = event.attribute("loot").value(), .experience = event.attribute("exp").as_int()});
    results.update(eventStatsOf(*run, end.player));
    return results;
  };
  const auto onCallOff = [&server, key = run.key(), defeat,
                          refund = std::move(refund)](Player& player) {
    const std::optional<EventRun> run = EventRun::stored(server, key);
    if (!run) return;
    undoDefeat(*run, player, defeat);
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
