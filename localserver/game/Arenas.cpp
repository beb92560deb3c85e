// The arenas. A player who has saved a team is offered three opponents. Fights are free, but the
// team's pets have to rest afterwards.

#include <algorithm>
#include <cmath>

#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Duels.h"
#include "localserver/game/EventBoard.h"
#include "localserver/game/Friends.h"
#include "localserver/game/Guilds.h"
#include "model/battle/BattleType.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventCustomAction.h"
#include "model/event/EventRef.h"
#include "model/pet/PetTeam.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Keys in a player's standing: the offered opponents, and the player's team at the time of the
// offer.
constexpr const char *OFFER = "_offer", *OFFERED_TO = "_offeredTo";
constexpr std::size_t CANDIDATES = 3;         // number of players considered for each opponent
constexpr double AIMS[] = {0.7, 0.95, 1.35};  // ideal power of the opponents, relative to the team

double nowInSeconds() { return Loop::wallClock() / 1000; }

// Returns the pets that are still resting.
Json restsOf(const EventRun& run, const Player& player) {
  const Json saved = run.standingOf(player).value(EVENT_COOLDOWNS, Json::array());
  Json rests = Json::array();
  for (const Json& rest : saved)
    if (rest.at(EVENT_COOLDOWN_TIME) > nowInSeconds()) rests.push_back(rest);
  return rests;
}

int teamTypeOf(const EventRun& run) { return run.kind().teams[0]; }  // arenas have only one

// Returns the saved team. Throws a Refusal if it isn't full or a pet is resting.
Lineup readyTeam(const EventRun& run, const Player& player) {
  const Lineup team = lineupOf(run.server(), player, teamTypeOf(run), run.teamSize());
  if (std::ssize(team.uids) < run.teamSize()) throw Refusal{ErrorCode::TEAM_ISNT_FULL};
  const Json rests = restsOf(run, player);
  for (int uid : team.uids)
    if (findEntry(rests, PET_UID, uid)) throw Refusal{ErrorCode::SERVICE_COOLDOWN};
  return team;
}

// Takes an opponent out of the pool: one of the candidates, which are closest to the ideal power.
// `turn` selects the next candidate after each fight.
Lineup takeOpponent(std::vector<Lineup>& pool, double idealPower, int turn) {
  const auto distance = [&](const Lineup& each) { return std::abs(each.power - idealPower); };
  std::ranges::stable_sort(pool, {}, distance);

  const std::size_t candidates = std::min(pool.size(), CANDIDATES);
  const auto chosen = pool.begin() + turn % candidates;
  const Lineup opponent = *chosen;
  pool.erase(chosen);
  return opponent;
}

// Takes one opponent for each of the AIMS out of the pool. Returns them, weakest first.
std::vector<Lineup> takeOpponents(std::vector<Lineup>& pool, int power, int turn) {
  std::vector<Lineup> taken;
  for (double aim : AIMS)
    if (!pool.empty()) taken.push_back(takeOpponent(pool, aim * power, turn));
  std::ranges::stable_sort(taken, {}, &Lineup::power);
  return taken;
}

// Returns everybody who can be offered as an opponent. Members of the same guild don't fight each
// other in the guild arena.
std::vector<Lineup> poolFor(const EventRun& run, const Player& player, int power) {
  std::vector<Lineup> pool = opponentsFor(run, player, teamTypeOf(run), run.teamSize(), power);
  const auto isGuildmate = [&](const Lineup& opponent) {
    return guildIdOf(*opponent.owner) == guildIdOf(player);
  };
  if (run.kind().byGuild) std::erase_if(pool, isGuildmate);
  if (pool.empty()) throw Refusal{ErrorCode::NO_OPPONENT_FOUND};
  return pool;
}

// Chooses opponents for a team of this power. This is deliberately not random, so that a player who
// leaves and comes back gets the same opponents.
std::vector<Lineup> chooseOpponents(const EventRun& run, const Player& player, int power) {
  std::vector<Lineup> pool = poolFor(run, player, power);
  const Json standing = run.standingOf(player);
  const int fights = standing.at(EVENT_WINS).get<int>() + standing.at(EVENT_LOSSES).get<int>();

  // The pool is enough for several offers. Each repick leads to the next one, and after the last
  // one to the first.
  const int offersInPool = std::max<int>(pool.size() / std::size(AIMS), 1);
  const int wantedOffer = standing.value(EVENT_REPICK, 0) % offersInPool;
  std::vector<Lineup> offer;
  for (int i = 0; i <= wantedOffer; ++i) offer = takeOpponents(pool, power, fights);
  return offer;
}

// Offers new opponents to the player's current team.
void makeOffer(const EventRun& run, const Player& player) {
  const Lineup team = readyTeam(run, player);
  Json offer = Json::array();
  for (const Lineup& opponent : chooseOpponents(run, player, team.power))
    offer.push_back(
        {{"opponent", opponent.owner->id}, {"uids", opponent.uids}, {"power", opponent.power}});

  Json& standing = run.editStanding(player);
  standing[OFFERED_TO] = team.uids;
  standing[OFFER] = offer;
}

// Returns the opponents that the player can fight now.
std::vector<Lineup> offerTo(const EventRun& run, const Player& player) {
  const Json saved = run.standingOf(player).value(OFFER, Json::array());
  std::vector<Lineup> offer;
  for (const Json& entry : saved) {
    const Player& opponent = playerWithId(run.server(), entry.at("opponent"));
    offer.push_back({&opponent, entry.at("uids"), entry.at("power")});
  }
  return offer;
}

// Returns what clients show in the arena: the player's standing, their resting pets and the
// opponents.
Json stateOf(const EventRun& run, const Player& player) {
  Json opponents = Json::array();
  for (const Lineup& opponent : offerTo(run, player))
    opponents.push_back({{CHARACTER_ID, opponent.owner->id},
                         {CHARACTER_NAME, opponent.owner->state().at(CHARACTER_NAME)},
                         {CHARACTER_PUBLIC_PETS, publicPetsOf(run.server(), opponent)},
                         {PET_POWER_LEVEL, opponent.power}});

  Json state = eventStatsOf(run, player);
  state[EVENT_REPICK] = run.standingOf(player).value(EVENT_REPICK, 0);
  state[EVENT_COOLDOWNS] = restsOf(run, player);
  state[EVENT_OPPONENTS] = opponents;
  return state;
}

// Charges the player, and returns the new balance.
Json payDiamonds(Player& player, int price) {
  pay(player, {CURRENCY, CREDITS, price});
  return {{CHARACTER_CREDITS, player.state().at(CHARACTER_CREDITS)}};
}

// Returns the current offer instead of a new one, so that players can't get other opponents by
// reconnecting.
Json enter(Session& session, const EventRun& run, const ServerObject&) {
  const Player& player = *session.player;
  if (std::ssize(player.state().at(CHARACTER_PETS)) < run.teamSize())
    throw Refusal{ErrorCode::TEAM_ISNT_FULL};
  return stateOf(run, player);
}

Json onTeamSaved(Session& session, const EventRun& run, const ServerObject&) {
  makeOffer(run, *session.player);
  return stateOf(run, *session.player);
}

// Offers new opponents in return for diamonds. The price rises with each repick until the next
// fight.
Json repick(Session& session, const EventRun& run, const ServerObject&) {
  Player& player = *session.player;
  if (offerTo(run, player).empty()) throw Refusal{ErrorCode::NO_OPPONENT_FOUND};

  const std::vector<int> prices = variableList(session.server, "arenaRepickCost");
  const std::size_t repicks = run.standingOf(player).value(EVENT_REPICK, 0);
  const int price = prices.at(std::min(repicks, prices.size() - 1));
  Json reply = payDiamonds(player, price);
  run.editStanding(player)[EVENT_REPICK] = int(repicks + 1);
  makeOffer(run, player);

  reply.update(stateOf(run, player));
  return reply;
}

Json flee(const EventRun& run, Player& player) {
  if (run.standingOf(player).contains(OFFER)) run.editStanding(player).erase(OFFER);
  return Json::object();
}

// Lets the pets rest after a fight that starts now.
void startRest(const EventRun& run, const Player& player, const std::vector<int>& uids) {
  const double end = nowInSeconds() + 60 * run.definition().attribute("restMinutes").as_int();
  Json rests = restsOf(run, player);
  for (int uid : uids) rests.push_back({{PET_UID, uid}, {EVENT_COOLDOWN_TIME, end}});
  run.editStanding(player)[EVENT_COOLDOWNS] = rests;
}

// Returns the opponent with this index in the offer. Throws a Refusal if there is none.
Lineup offeredOpponent(const EventRun& run, const Player& player, int index) {
  const std::vector<Lineup> offer = offerTo(run, player);
  const bool isOffered = index >= 0 && index < std::ssize(offer);
  if (!isOffered) throw Refusal{ErrorCode::NO_OPPONENT_FOUND};
  return offer[index];
}

// Returns the team to which the opponents were offered. Throws a Refusal if the player's team is
// another one now, or isn't ready.
Lineup teamForOffer(const EventRun& run, const Player& player) {
  const Lineup team = readyTeam(run, player);
  const bool isSameTeam = run.standingOf(player).value(OFFERED_TO, Json()) == team.uids;
  if (!isSameTeam) throw Refusal{ErrorCode::NO_OPPONENT_FOUND};
  return team;
}

// Uses up the offer, and lets the team rest. The price of a repick starts again at its lowest.
void useOffer(const EventRun& run, const Player& player, const Lineup& team) {
  startRest(run, player, team.uids);
  Json& standing = run.editStanding(player);
  standing[EVENT_REPICK] = 0;
  standing.erase(OFFER);
}

// Undoes useOffer() after a cancelled fight. `before` is the standing from before the fight.
void returnOffer(const EventRun& run, const Player& player, const Json& before) {
  Json& standing = run.editStanding(player);
  standing[OFFER] = before.at(OFFER);
  standing[EVENT_REPICK] = before.value(EVENT_REPICK, 0);
  standing[EVENT_COOLDOWNS] = before.value(EVENT_COOLDOWNS, Json::array());
}

// Starts a fight against one of the offered opponents.
Json battle(Session& session, const EventRun& run, const ServerObject& request) {
  Server& server = session.server;
  const Player& player = *session.player;
  const Lineup enemy = offeredOpponent(run, player, request.getInteger(EVENT_OPPONENTS));
  const Lineup team = teamForOffer(run, player);

  const Json before = run.standingOf(player);
  useOffer(run, player, team);
  const auto refund = [before](const EventRun& storedRun, const Player& attacker) {
    returnOffer(storedRun, attacker, before);
  };

  const double points = (team.power + enemy.power) * multiplierOf(before.at(EVENT_STREAK));
  const Stakes stakes{.win = int(std::lround(points))};
  startDuel(session, run, fightersOf(server, player, team.uids), *enemy.owner,
            fightersOf(server, *enemy.owner, enemy.uids), stakes, refund);
  return Json::object();
}

// Ends a pet's rest in return for diamonds.
Json recharge(const EventRun& run, Player& player, int uid) {
  const Json rests = restsOf(run, player);
  Json others = Json::array();
  for (const Json& rest : rests)
    if (rest.at(PET_UID) != uid) others.push_back(rest);
  const bool isResting = others.size() < rests.size();
  if (!isResting) throw Refusal{ErrorCode::NO_COOLDOWN};

  // The data file spells the name of the price like this.
  const Json reply = payDiamonds(player, variable(run.server(), "arenaPetCooldoownCost"));
  run.editStanding(player)[EVENT_COOLDOWNS] = others;
  return reply;
}

// Lists the points of the guild's members in the current run, even if the player entered an earlier
// run.
Json listMembers(Session& session, const EventRun& entered) {
  const EventRun run = EventRun::current(session.server, entered.kind()).value_or(entered);
  const Guild guild = Guild::require(session);
  return {{LEADERBOARD_LIST, playerRows(session.server, contributions(run, guild.id()))}};
}

// Handles the requests that only arenas have.
Json doCustomAction(Session& session, const EventRun& run, const ServerObject& request) {
  const int action = request.getInteger(EVENT_CUSTOM_ACTION);
  Json reply;
  if (action == EventCustomAction::CUSTOM_REMOVE_COOLDOWN)
    reply = recharge(run, *session.player, request.getInteger(PET_UID));
  else if (action == EventCustomAction::CUSTOM_EVENT_LEADERBOARD && run.kind().byGuild)
    reply = listMembers(session, run);
  else
    throw Refusal{ErrorCode::INVALID_EVENT};

  reply[EVENT_TYPE] = run.kind().type;
  reply[EVENT_CUSTOM_ACTION] = action;
  return reply;
}

int residentWin(const EventRun& run, const Player& resident) {
  return powerOfStrongest(run.teamSize(), run.server(), resident);
}

EventKind arena(int type, const char* link, const char* book, int battleType, int team) {
  return {.type = type,
          .link = link,
          .book = book,
          .battleType = battleType,
          .closed = ErrorCode::NO_CURRENT_ARENA_EVENT,
          .teams = {team},
          .byGuild = type == EventRef::EVENT_TYPE_ARENA_GUILD,
          .residentWin = residentWin,
          .enter = enter,
          .battle = battle,
          .onTeamSaved = onTeamSaved,
          .repick = repick,
          .custom = doCustomAction,
          .flee = flee};
}

const EventKinds kinds{
    arena(EventRef::EVENT_TYPE_ARENA, "arena", "ArenaEventBook.xml", BattleType::TYPE_ARENA,
          PetTeam::TYPE_ARENA),
    arena(EventRef::EVENT_TYPE_ARENA_GUILD, "arenaguild", "ArenaGuildEventBook.xml",
          BattleType::TYPE_ARENA_GUILD, PetTeam::TYPE_ARENA_GUILD)};

}  // namespace

}  // namespace localserver
