// The gauntlets. Players keep the same opponent until they fight or flee, and both cost tickets.

#include <algorithm>
#include <cmath>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Duels.h"
#include "localserver/game/EventBoard.h"
#include "localserver/game/Friends.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Holdings.h"
#include "model/battle/BattleType.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventRef.h"
#include "model/pet/PetTeam.h"

namespace localserver {

using namespace EsConstants;

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(Stakes, win, lose, enemyWin, enemyLose)

namespace {

constexpr const char *OFFER = "_offer", *LAST_OPPONENT = "_lastOpponent";  // keys in a standing
constexpr int EVEN_WIN = 25, EVEN_LOSS = 10, DEFENSE_POINTS = 5;
constexpr std::size_t CANDIDATES = 3;  // number of players considered as the opponent
constexpr double AIM = 0.85;           // ideal power of the opponent, relative to the player's

struct Rules {
  const Refill& tickets;
  int attackTeam, defenseTeam;  // types of saved teams
  bool hasBoss;
};

Rules rulesOf(const EventRun& run) {
  if (run.kind().type == EventRef::EVENT_TYPE_PVP)
    return {TICKETS, PetTeam::TYPE_PVP, PetTeam::TYPE_DEFENSE, false};
  return {BOSS_TICKETS, PetTeam::TYPE_BOSS_PVP_ATTACK, PetTeam::TYPE_BOSS_PVP_DEFENSE, true};
}

int sizeOf(const EventRun& run) {
  if (rulesOf(run).hasBoss) return run.teamSize() - 1;  // the boss takes one place
  return run.teamSize();
}

// Returns the points for a fight against a team that is `odds` times as strong as the player's.
Stakes stakesFor(double odds, const Json& standing) {
  const double factor = multiplierOf(standing.at(EVENT_STREAK));
  const int loss = std::lround(EVEN_LOSS / odds);
  return {.win = int(std::lround(EVEN_WIN * odds * factor)),
          .lose = std::min<int>(loss, standing.at(EVENT_POINTS)),
          .enemyWin = DEFENSE_POINTS,
          .enemyLose = DEFENSE_POINTS};
}

// Draws one of the opponents nearest to the ideal power, if possible not the last one again.
Lineup drawOpponent(const EventRun& run, Player& player, int power) {
  // These are sorted by their distance from the ideal power.
  std::vector<Lineup> candidates =
      opponentsFor(run, player, rulesOf(run).defenseTeam, sizeOf(run), AIM * power);
  if (candidates.empty()) throw Refusal{ErrorCode::NO_OPPONENT_FOUND};
  candidates.resize(std::min(candidates.size(), CANDIDATES));

  const int lastOpponent = run.standingOf(player).value(LAST_OPPONENT, 0);
  const auto isLast = [&](const Lineup& each) { return each.owner->id == lastOpponent; };
  if (candidates.size() > 1) std::erase_if(candidates, isLast);

  std::mt19937 dice(nextSeed(player));
  return candidates[dice() % candidates.size()];
}

// Chooses an opponent, and returns the offer to store in the player's standing.
Json makeOffer(const EventRun& run, Player& player) {
  const int power = powerOfStrongest(sizeOf(run), run.server(), player);
  const Lineup opponent = drawOpponent(run, player, power);
  const double odds = std::clamp(double(opponent.power) / std::max(power, 1), 0.5, 2.0);
  return {{"opponent", opponent.owner->id},
          {"uids", opponent.uids},
          {"stakes", stakesFor(odds, run.standingOf(player))}};
}

const Player& opponentOf(const EventRun& run, const Json& offer) {
  return playerWithId(run.server(), offer.at("opponent"));
}

// These return the player's tickets for the reply.
Json refillTickets(const EventRun& run, Player& player) {
  return refill(run.server(), player, rulesOf(run).tickets);
}

Json spendTickets(const EventRun& run, Player& player, int count) {
  return spend(run.server(), player, rulesOf(run).tickets, count);
}

void refundTickets(const EventRun& run, Player& player, int count) {
  refund(run.server(), player, rulesOf(run).tickets, count);
}

// Returns the number of tickets that a fight costs.
int price(const EventRun& run) { return variable(run.server(), "pvpEventBattleTickets"); }

// Describes the opponent in an offer, and the points that can be won and lost.
Json describeOffer(const EventRun& run, const Json& offer) {
  Server& server = run.server();
  const Player& opponent = opponentOf(run, offer);
  const Lineup team{.owner = &opponent, .uids = offer.at("uids"), .power = 0};
  const Stakes stakes = offer.at("stakes");
  return {{PVP_PLAYER_ID, opponent.id},
          {PVP_PLAYER_PLAYERID, opponent.state().at(CHARACTER_PLAYER_ID)},
          {PVP_PLAYER_NAME, opponent.state().at(CHARACTER_NAME)},
          {PVP_PLAYER_LEVEL, opponent.state().at(CHARACTER_LEVEL)},
          {PVP_PLAYER_RANK, EventBoard(run).placeOf(opponent.id)},
          {GUILD_INITIALS, guildKeysOf(server, opponent).value(GUILD_INITIALS, "")},
          {CHARACTER_PUBLIC_PETS, publicPetsOf(server, team)},
          {PVP_PLAYER_WIN_POINTS, stakes.win},
          {PVP_PLAYER_LOSE_POINTS, stakes.lose},
          {PVP_ENEMY_WIN_POINTS, stakes.enemyWin},
          {PVP_ENEMY_LOSE_POINTS, stakes.enemyLose}};
}

// Offers an opponent, who stays the same until the player fights or flees.
Json enter(Session& session, const EventRun& run, const ServerObject&) {
  Player& player = *session.player;
  const auto petCount = std::ssize(player.state().at(CHARACTER_PETS));
  if (petCount < sizeOf(run)) throw Refusal{ErrorCode::TEAM_ISNT_FULL};
  Json reply = refillTickets(run, player);
  const std::string_view amountKey = rulesOf(run).tickets.amountKey;
  if (reply.at(amountKey) < price(run)) throw Refusal{ErrorCode::NOT_ENOUGH_TICKETS};

  Json& standing = run.editStanding(player);
  if (!standing.contains(OFFER)) {
    const Json offer = makeOffer(run, player);
    standing[LAST_OPPONENT] = offer.at("opponent");
    standing[OFFER] = offer;
  }
  reply.update(describeOffer(run, standing.at(OFFER)));
  return reply;
}

// Returns the boss, which has the average upgrades of its team, and a multiple of its average
// level.
Fighter bossOf(const EventRun& run, const std::vector<Fighter>& team) {
  const auto averageOf = [&](std::string_view key) {
    double sum = 0;
    for (const Fighter& pet : team) sum += pet.record.at(key).get<int>();
    return sum / team.size();  // fightersOf() never returns an empty team
  };
  const pugi::xml_node event = run.definition();
  const double levelFactor = event.attribute("bossLevelMult").as_double();

  Json boss = petRecord(run.server(), event.attribute("bossID").as_int());
  for (std::string_view key : {PET_RANK, PET_FUSION, PET_TRAINING}) boss[key] = int(averageOf(key));
  boss[PET_LEVEL] = int(averageOf(PET_LEVEL) * levelFactor);
  return strayFighter(run.server(), std::move(boss), event);
}

// Returns the pets with these uids, led by the boss if the event has one.
std::vector<Fighter> teamOf(const EventRun& run, const Player& owner,
                            const std::vector<int>& uids) {
  std::vector<Fighter> team = fightersOf(run.server(), owner, uids);
  const int bossID = run.definition().attribute("bossID").as_int();
  const bool hasBoss = rulesOf(run).hasBoss && findPet(run.server(), bossID);
  if (hasBoss) team.insert(team.begin(), bossOf(run, team));
  return team;
}

// Returns the player's saved team. Throws a Refusal if it isn't full.
Lineup fullTeam(const EventRun& run, const Player& player) {
  const Lineup team = lineupOf(run.server(), player, rulesOf(run).attackTeam, sizeOf(run));
  if (std::ssize(team.uids) < sizeOf(run)) throw Refusal{ErrorCode::TEAM_ISNT_FULL};
  return team;
}

// Starts a fight against the offered opponent, which costs tickets and uses up the offer.
Json battle(Session& session, const EventRun& run, const ServerObject&) {
  Player& player = *session.player;
  const Json offer = run.standingOf(player).value(OFFER, Json());
  if (offer.is_null()) throw Refusal{ErrorCode::NO_OPPONENT_FOUND};

  const int cost = price(run);
  const Json ticketsLeft = spendTickets(run, player, cost);
  const Lineup own = fullTeam(run, player);  // a Refusal also returns the tickets
  run.editStanding(player).erase(OFFER);

  const auto onCancelled = [offer, cost](const EventRun& storedRun, Player& payer) {
    storedRun.editStanding(payer)[OFFER] = offer;
    refundTickets(storedRun, payer, cost);
  };
  const Player& opponent = opponentOf(run, offer);
  startDuel(session, run, teamOf(run, player, own.uids), opponent,
            teamOf(run, opponent, offer.at("uids")), offer.at("stakes"), onCancelled);
  return ticketsLeft;
}

// Counts as a defeat and costs tickets, like a fight.
Json flee(const EventRun& run, Player& player) {
  const Json offer = run.standingOf(player).value(OFFER, Json());
  // Fleeing is free while battles are switched off, because the player has no other choice.
  const bool isFree = offer.is_null() || !run.server().battlesEnabled;
  if (isFree) return refillTickets(run, player);  // only reports the current number

  const Json tickets = spendTickets(run, player, price(run));
  run.editStanding(player).erase(OFFER);
  forfeit(run, player, opponentOf(run, offer), offer.at("stakes"));
  return tickets;
}

const EventKinds kinds{{.type = EventRef::EVENT_TYPE_PVP,
                        .link = "pvp",
                        .book = "PvPEventBook.xml",
                        .battleType = BattleType::TYPE_PVP_EVENT,
                        .closed = ErrorCode::NO_CURRENT_PVP_EVENT,
                        .teams = {PetTeam::TYPE_PVP, PetTeam::TYPE_DEFENSE},
                        .residentWin = [](auto&...) { return EVEN_WIN; },
                        .enter = enter,
                        .battle = battle,
                        .flee = flee},
                       {.type = EventRef::EVENT_TYPE_BOSS_PVP,
                        .link = "bosspvp",
                        .book = "BossPvPEventBook.xml",
                        .battleType = BattleType::TYPE_BOSS_PVP,
                        .closed = ErrorCode::NO_CURRENT_BOSS_PVP_EVENT,
                        .teams = {PetTeam::TYPE_BOSS_PVP_ATTACK, PetTeam::TYPE_BOSS_PVP_DEFENSE},
                        // Halved, because this event lasts twice as long.
                        .residentWin = [](auto&...) { return EVEN_WIN / 2; },
                        .enter = enter,
                        .battle = battle,
                        .flee = flee}};

}  // namespace

}  // namespace localserver
