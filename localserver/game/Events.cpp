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

EventRun namedRun(Session& session, const ServerObject& request) {
  return EventRun::named(session.server, kindIn(request), request.getInteger(EVENT_ID));
}

// Returns the run that the player entered last, or nothing if it is over.
std::optional<EventRun> enteredRun(Server& server, const Player& player, const EventKind& kind) {
  const Json entered = player.state().value(ENTERED, Json::object());
  const auto run = EventRun::stored(server, entered.value(kind.link, ""));
  return run && !run->isOver() ? run : std::nullopt;
}

Json getAllStats(Session& session, const ServerObject&) {
  Json list = Json::array();
  for (const EventKind& kind : EventKinds::all())
    if (const auto run = EventRun::current(session.server, kind))
      list.push_back(eventStatsOf(*run, *session.player));
  return {{EVENT_OBJ, list}};
}

Json getStats(Session& session, const ServerObject& request) {
  return eventStatsOf(namedRun(session, request), *session.player);
}

Json getHistory(Session& session, const ServerObject& request) {
  return {
      {EVENT_HISTORY, namedRun(session, request).standingOf(*session.player).at(EVENT_HISTORY)}};
}

Json getLeaderboard(Session& session, const ServerObject& request) {
  const EventRun run = namedRun(session, request);
  const bool byGuild = run.kind().byGuild;
  const int own = byGuild ? guildIdOf(*session.player) : session.player->id;
  const EventBoard board(run);
  std::vector<EventBoard::Place> places = board.ranked();
  places.resize(std::min(places.size(), MAX_BOARD_LENGTH));
  return {{EVENT_RANK, board.rankOf(own)},
          {EVENT_POINTS, board.pointsOf(own)},
          {LEADERBOARD_LIST, leaderboardRows(session.server, places, byGuild)}};
}

// Charges the fee only when the player first enters a run.
Json enter(Session& session, const ServerObject& request) {
  session.queuedAt.reset();  // the client leaves the queue without telling the server
  Player& player = *session.player;
  const EventKind& kind = kindIn(request);
  const auto run = EventRun::current(session.server, kind);
  if (!run) throw Refusal{kind.closed};
  if (kind.byGuild) Guild::require(session);
  Json reply = {{EVENT_TYPE, kind.type}};
  const bool paid = std::exchange(run->editStanding(player).at(EVENT_ENTRY_PAID), true);
  if (const auto fee = run->fee(); fee && !paid) {
    pay(player, *fee, ErrorCode::ENTRY_FEE);
    reply.update(fee->toJson());
  }
  player.state()[ENTERED][kind.link] = run->key();
  reply.update(kind.enter(session, *run, request));
  return reply;
}

template <EventKind::Step EventKind::*step>
Json passOn(Session& session, const ServerObject& request) {
  const EventKind& kind = kindIn(request);
  if (!(kind.*step)) throw Refusal{ErrorCode::INVALID_EVENT};
  // Custom actions are also available to players who haven't entered the event.
  auto run = enteredRun(session.server, *session.player, kind);
  if (!run && step == &EventKind::custom) run = EventRun::current(session.server, kind);
  if (!run) throw Refusal{kind.closed};
  if (kind.byGuild) Guild::require(session);
  return (kind.*step)(session, *run, request);
}

Json flee(Session& session, const ServerObject& request) {
  const EventKind& kind = kindIn(request);
  if (const auto run = enteredRun(session.server, *session.player, kind); run && kind.flee)
    return kind.flee(*run, *session.player);
  return Json::object();
}

Json saveTeam(Session& session, const ServerObject& request) {
  const EventKind& kind = kindIn(request);
  const int team = request.getInteger(TEAM_ID);
  if (!std::ranges::count(kind.teams, team)) throw Refusal{ErrorCode::INVALID_TEAM};
  std::vector<int> uids = request.getIntegers(TEAM_PET_UIDS);
  std::erase(uids, 0);  // clients send 0 for a boss
  Json reply = actAs(session.server, *session.player, ServerPlugin::PET_DALC, PetDALC::SAVE_TEAM,
                     {{TEAM_ID, team}, {TEAM_PET_UIDS, uids}});
  if (kind.teamSaved) reply.update(passOn<&EventKind::teamSaved>(session, request));
  return reply;
}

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
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_REPICK, passOn<&EventKind::repick>},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_BATTLE, passOn<&EventKind::battle>},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_STATS, getStats},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_HISTORY, getHistory},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_SAVE_TEAM, saveTeam},
    {ServerPlugin::EVENT_DALC, EventDALC::EVENT_CUSTOM_ACTION, passOn<&EventKind::custom>},
    {ServerPlugin::LEADERBOARD_DALC, LeaderboardDALC::GET_LEADERBOARD, getLeaderboard},
};
const Hooks hooks{
    {.start = settleEvents, .eachSecond = settleEvents, .profile = addGauntletStanding}};
const Switches switches{{"score", setScore}};

}  // namespace

}  // namespace localserver
