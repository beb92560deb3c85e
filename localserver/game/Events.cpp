// Handles the requests that all types of events share. EventKinds contains what differs between the
// types.

#include "dalcs/EventDALC.h"
#include "dalcs/LeaderboardDALC.h"
#include "dalcs/PetDALC.h"
#include "localserver/Switches.h"
#include "localserver/game/EventBoard.h"
#include "localserver/game/EventPrizes.h"
#include "localserver/game/Guilds.h"
#include "model/error/ErrorCode.h"
#include "model/event/EventRef.h"

namespace localserver {

using namespace EsConstants;

namespace {

// Key in a player's state for the run that they entered last, for each kind of event.
constexpr const char* ENTERED = "_eventsEntered";
constexpr std::size_t MAX_BOARD_LENGTH = 1000;

const EventKind& kindIn(const ServerObject& request) {
  return kindOf(request.getInteger(EVENT_TYPE));
}

// Returns the run whose type and id are in the request.
EventRun requestedRun(Session& session, const ServerObject& request) {
  return EventRun::withId(session.server, kindIn(request), request.getInteger(EVENT_ID));
}

// Returns the run that the player entered last, or nothing if it is over.
std::optional<EventRun> enteredRun(Server& server, const Player& player, const EventKind& kind) {
  const Json entered = player.state().value(ENTERED, Json::object());
  const auto run = EventRun::stored(server, entered.value(kind.link, ""));
  if (!run || run->isOver()) return {};
  return run;
}

Json getAllStats(Session& session, const ServerObject&) {
  Json list = Json::array();
  for (const EventKind& kind : EventKinds::all())
    if (const auto run = EventRun::current(session.server, kind))
      list.push_back(eventStatsOf(*run, *session.player));
  return {{EVENT_OBJ, list}};
}

Json getStats(Session& session, const ServerObject& request) {
  return eventStatsOf(requestedRun(session, request), *session.player);
}

Json getHistory(Session& session, const ServerObject& request) {
  const Json standing = requestedRun(session, request).standingOf(*session.player);
  return {{EVENT_HISTORY, standing.at(EVENT_HISTORY)}};
}

Json getLeaderboard(Session& session, const ServerObject& request) {
  const EventRun run = requestedRun(session, request);
  const bool byGuild = run.kind().byGuild;
  const EventBoard board(run);
  std::vector<EventBoard::Place> places = board.ranked();
  if (places.size() > MAX_BOARD_LENGTH) places.resize(MAX_BOARD_LENGTH);

  const int own = byGuild ? guildIdOf(*session.player) : session.player->id;
  return {{EVENT_RANK, board.rankOf(own)},
          {EVENT_POINTS, board.pointsOf(own)},
          {LEADERBOARD_LIST,
           byGuild ? guildRows(session.server, places) : playerRows(session.server, places)}};
}

// Charges the fee when the player first enters the run. Returns the fee for the reply, or an empty
// object if nothing was charged.
Json payFee(const EventRun& run, Player& player) {
  const std::optional<Item> fee = run.fee();
  const bool hasPaid = run.standingOf(player).at(EVENT_ENTRY_PAID);
  const bool isDue = fee && !hasPaid;
  if (isDue) pay(player, *fee, ErrorCode::ENTRY_FEE);

  run.editStanding(player)[EVENT_ENTRY_PAID] = true;
  return isDue ? fee->toJson() : Json::object();
}

// Enters the current event of a type.
Json enter(Session& session, const ServerObject& request) {
  session.queuedAt.reset();  // the client leaves the queue without telling the server
  Player& player = *session.player;
  const EventKind& kind = kindIn(request);
  const auto run = EventRun::current(session.server, kind);
  if (!run) throw Refusal{kind.closed};
  if (kind.byGuild) Guild::require(session);

  Json reply = payFee(*run, player);
  reply[EVENT_TYPE] = kind.type;
  player.state()[ENTERED][kind.link] = run->key();
  reply.update(kind.enter(session, *run, request));
  return reply;
}

// Lets a function of the event's type handle the request. Throws a Refusal if the type has no such
// function, or if there is no run.
Json passOn(Session& session, const ServerObject& request, EventKind::Step step,
            const std::optional<EventRun>& run) {
  const EventKind& kind = kindIn(request);
  if (!step) throw Refusal{ErrorCode::INVALID_EVENT};
  if (!run) throw Refusal{kind.closed};
  if (kind.byGuild) Guild::require(session);
  return step(session, *run, request);
}

Json repick(Session& session, const ServerObject& request) {
  const EventKind& kind = kindIn(request);
  return passOn(session, request, kind.repick, enteredRun(session.server, *session.player, kind));
}

Json battle(Session& session, const ServerObject& request) {
  const EventKind& kind = kindIn(request);
  return passOn(session, request, kind.battle, enteredRun(session.server, *session.player, kind));
}

// Custom actions are also available to players who haven't entered the event.
Json doCustomAction(Session& session, const ServerObject& request) {
  const EventKind& kind = kindIn(request);
  auto run = enteredRun(session.server, *session.player, kind);
  if (!run) run = EventRun::current(session.server, kind);
  return passOn(session, request, kind.custom, run);
}

// Discards the opponents that were offered. Does nothing outside of an event.
Json flee(Session& session, const ServerObject& request) {
  const EventKind& kind = kindIn(request);
  const auto run = enteredRun(session.server, *session.player, kind);
  if (!run || !kind.flee) return Json::object();
  return kind.flee(*run, *session.player);
}

// Saves a team for the event, like PetDALC::SAVE_TEAM.
Json saveTeam(Session& session, const ServerObject& request) {
  Server& server = session.server;
  Player& player = *session.player;
  const EventKind& kind = kindIn(request);
  const int team = request.getInteger(TEAM_ID);
  const bool isValidTeam = std::ranges::count(kind.teams, team);
  if (!isValidTeam) throw Refusal{ErrorCode::INVALID_TEAM};

  std::vector<int> uids = request.getIntegers(TEAM_PET_UIDS);
  std::erase(uids, 0);  // clients send 0 for a boss
  Json reply = actAs(server, player, ServerPlugin::PET_DALC, PetDALC::SAVE_TEAM,
                     {{TEAM_ID, team}, {TEAM_PET_UIDS, uids}});
  if (kind.onTeamSaved)
    reply.update(passOn(session, request, kind.onTeamSaved, enteredRun(server, player, kind)));
  return reply;
}

// Adds the player's standing in the current gauntlet to their profile.
void addGauntletStanding(Server& server, const Player& player, Json& profile) {
  const auto run = EventRun::current(server, kindOf(EventRef::EVENT_TYPE_PVP));
  if (!run) return;
  profile.update(eventStatsOf(*run, player));
  // Don't use rankOf(), because profiles can't show a percentage.
  profile[EVENT_RANK] = EventBoard(*run).placeOf(player.id);
}

// score PLAYER TYPE POINTS: sets the player's points in the current event of that type.
void setScore(Server& server, std::istream& words) {
  const Player& player = readPlayer(server, words);
  const EventRun run = EventRun::current(server, kindOf(readWord<int>(words))).value();
  run.editStanding(player)[EVENT_POINTS] = readWord<int>(words);
}

const Answers answers{
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_ALL_STATS, getAllStats},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_ENTER, enter},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_FLEE, flee},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_REPICK, repick},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_BATTLE, battle},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_STATS, getStats},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_HISTORY, getHistory},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_SAVE_TEAM, saveTeam},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_CUSTOM_ACTION, doCustomAction},
    {ServerPlugin::LEADERBOARD_DALC, LeaderboardDALC::GET_LEADERBOARD, getLeaderboard},
};
const Hooks hooks{
    {.start = settleEvents, .eachSecond = settleEvents, .profile = addGauntletStanding}};
const Switches switches{{"score", setScore}};

}  // namespace

}  // namespace localserver
