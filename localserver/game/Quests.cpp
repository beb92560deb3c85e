#include "localserver/game/Quests.h"

#include <algorithm>

#include "dalcs/JobDALC.h"
#include "es/EsConstants.h"
#include "localserver/Log.h"
#include "localserver/game/Books.h"
#include "localserver/game/Guilds.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Progress.h"
#include "localserver/game/Record.h"
#include "localserver/game/Shop.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"

namespace localserver {

using namespace EsConstants;

namespace {

pugi::xml_node book(const Server& server) { return server.data.root("JobBook.xml"); }
int idOf(const pugi::xml_node& record) { return record.attribute("id").as_int(); }

bool isDaily(const Server& server, int job) {
  return withId(book(server).child("jobs").child("dailyJobs"), job);
}

bool isCollected(const Player& player, int job) {
  const Json& collected = player.state().at(CHARACTER_JOBS_COMPLETE);
  return std::find(collected.begin(), collected.end(), job) != collected.end();
}

bool isNew(const Player& player, int job) {
  return !isCollected(player, job) &&
         !findEntry(player.state().at(CHARACTER_JOBS_ACTIVE), JOB_ID, job);
}

bool isFinished(const Server& server, const Json& active) {
  return active.at(JOB_PROGRESS) >= findJob(server, active.at(JOB_ID)).attribute("count").as_int();
}

void begin(const Server& server, Player& player, int id) {
  const pugi::xml_node job = findJob(server, id);
  const int progress = standingOf(server, player, job).value_or(doneAhead(player, job));
  player.state()
      .at(CHARACTER_JOBS_ACTIVE)
      .push_back({{JOB_ID, id},
                  {JOB_PROGRESS, std::min(progress, job.attribute("count").as_int())},
                  {JOB_ISLOOTED, false},
                  {JOB_BEEN_SEEN, false},
                  {JOB_IS_ACTIVE, true},
                  {JOB_CREATE_DATE, dateText(Loop::wallClock())}});
}

// Returns the previous step in the questline, or 0. Skips steps that the player may be unable to
// complete.
int stepBefore(const Server& server, int job) {
  for (const pugi::xml_node& line : book(server).child("questlines").children("questline")) {
    int before = 0;
    for (const pugi::xml_node& step : line.children("job")) {
      if (idOf(step) == job) return before;
      const pugi::xml_node quest = findJob(server, idOf(step));
      if (quest && quest.attribute("objective").value() != std::string_view("facebook"))
        before = idOf(step);
    }
  }
  return 0;
}

bool isAvailable(const Server& server, const Player& player, const pugi::xml_node& job) {
  const int id = idOf(job);
  const bool possible = canBeDone(job);
  if (!possible) logLine("quest " + std::to_string(id) + " can't be completed on this server");
  if (!possible || !isNew(player, id)) return false;
  std::vector<int> required = XMLReader::ids(job, "jobsReq");
  if (required.empty()) required = {stepBefore(server, id)};
  return std::ranges::all_of(
      required, [&](int before) { return before == 0 || isCollected(player, before); });
}

bool dayIsOver(const Player& player) {
  const std::string begun = player.state().at(CHARACTER_LAST_DAILY_JOB_UPDATE);
  return !begun.starts_with(today());
}

// Replaces the daily tasks, and gives the player the rewards of finished ones. The selection
// changes every day.
void renewTasks(const Server& server, Player& player) {
  for (const Json& job : Json(player.state().at(CHARACTER_JOBS_ACTIVE)))
    if (isDaily(server, job.at(JOB_ID)) && isFinished(server, job))
      payJob(server, player, job.at(JOB_ID));
  std::erase_if(player.state().at(CHARACTER_JOBS_ACTIVE).get_ref<Json::array_t&>(),
                [&](const Json& job) { return isDaily(server, job.at(JOB_ID)); });
  std::erase_if(player.state().at(CHARACTER_JOBS_COMPLETE).get_ref<Json::array_t&>(),
                [&](const Json& id) { return isDaily(server, id); });
  player.state()[CHARACTER_LAST_DAILY_JOB_UPDATE] = dateText(Loop::wallClock());

  const int counter = variable(server, "completeAllTasksJobID");
  std::vector<int> tasks;
  for (const pugi::xml_node& task : book(server).child("jobs").child("dailyJobs").children("job")) {
    const pugi::xml_node job = findJob(server, idOf(task));
    if (XMLReader::flag(job, "membersOnly") && !guildIdOf(player)) continue;
    const bool counts = job.attribute("target").value() == std::string_view("job");
    if (!counts && idOf(task) != counter && isAvailable(server, player, job))
      tasks.push_back(idOf(task));
  }
  const std::size_t wanted = findJob(server, counter).attribute("count").as_uint(7);
  const auto day = static_cast<std::size_t>(Loop::wallClock() / DAY);
  for (std::size_t i = 0; i < std::min(wanted, tasks.size()); ++i)
    begin(server, player, tasks[(day + i) % tasks.size()]);
  if (isDaily(server, counter)) begin(server, player, counter);
}

void handOutQuests(const Server& server, Player& player) {
  for (const pugi::xml_node& job : book(server).child("jobs").children("job"))
    if (!isDaily(server, idOf(job)) && isAvailable(server, player, job))
      begin(server, player, idOf(job));
  // Clients show a quest only if its questline has begun. Don't begin the questlines of
  // inactive quests, because players could collect the rewards twice if a questline's id changes.
  Json& begun = player.state().at(QUESTLINE_QUESTLINES);
  for (const Json& active : player.state().at(CHARACTER_JOBS_ACTIVE))
    for (const pugi::xml_node& line : book(server).child("questlines").children("questline"))
      if (withId(line, active.at(JOB_ID)) && !findEntry(begun, QUESTLINE_ID, idOf(line)))
        begun.push_back({{QUESTLINE_ID, idOf(line)}, {QUESTLINE_ISLOOTED, false}});
}

Json withJobs(const Player& player, Json message = Json::object()) {
  for (std::string_view key : {CHARACTER_JOBS_ACTIVE, CHARACTER_JOBS_COMPLETE, QUESTLINE_QUESTLINES,
                               CHARACTER_LAST_DAILY_JOB_UPDATE})
    message[key] = player.state().at(key);
  return message;
}

Json closeJob(const Server& server, Player& player, int id) {
  std::erase_if(player.state().at(CHARACTER_JOBS_ACTIVE).get_ref<Json::array_t&>(),
                [&](const Json& job) { return job.at(JOB_ID) == id; });
  player.state().at(CHARACTER_JOBS_COMPLETE).push_back(id);
  handOutQuests(server, player);
  const Json given = giveRewards(server, player, findJob(server, id).child("rewards"));
  return withJobs(player, withTotals(player, given));
}

Json collectJob(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int id = request.getInteger(JOB_ID);
  Json& jobs = player.state().at(CHARACTER_JOBS_ACTIVE);
  const Json* job = findEntry(jobs, JOB_ID, id);
  if (!job) throw Refusal{isCollected(player, id) ? ErrorCode::JOB_LOOTED : ErrorCode::JOB_INVALID};
  if (!isFinished(session.server, *job)) throw Refusal{ErrorCode::JOB_INCOMPLETE};
  requireKnown(session.server, findJob(session.server, id).child("rewards"));
  return closeJob(session.server, player, id);
}

Json collectQuestline(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int id = request.getInteger(QUESTLINE_ID);
  const pugi::xml_node line = findRecord(session.server, "JobBook.xml", "questlines", id);
  Json* begun = findEntry(player.state().at(QUESTLINE_QUESTLINES), QUESTLINE_ID, id);
  if (!line || !begun) throw Refusal{ErrorCode::QUESTLINE_INVALID};
  if (begun->at(QUESTLINE_ISLOOTED)) throw Refusal{ErrorCode::QUESTLINE_LOOTED};
  for (const pugi::xml_node& step : line.children("job"))
    if (!isCollected(player, idOf(step))) throw Refusal{ErrorCode::JOB_INCOMPLETE};
  requireKnown(session.server, line.child("rewards"));
  (*begun)[QUESTLINE_ISLOOTED] = true;
  const Json given = giveRewards(session.server, player, line.child("rewards"));
  return withJobs(player, withTotals(player, given));
}

Json seeJob(Session& session, const ServerObject& request) {
  Json& jobs = session.player->state().at(CHARACTER_JOBS_ACTIVE);
  if (Json* job = findEntry(jobs, JOB_ID, request.getInteger(JOB_ID))) (*job)[JOB_BEEN_SEEN] = true;
  return nullptr;
}

// The server can't check what happens in the social network, so it believes the client. The request
// contains the job's target instead of its id.
Json finishSocialJob(Session& session, const ServerObject& request) {
  constexpr int logIn = 18, like = 19;
  const int target = request.getInteger(JOB_ID);
  if (target != logIn && target != like) throw Refusal{ErrorCode::JOB_INVALID};
  reportDeed(*session.player, {.kind = target == like ? Deed::SOCIAL_LIKE : Deed::SOCIAL_LOG_IN});
  return nullptr;
}

const Answers answers{
    {ServerPlugin::JOB_DALC, JobDALC::GET_LOOT, collectJob},
    {ServerPlugin::JOB_DALC, JobDALC::SEEN_JOB, seeJob},
    {ServerPlugin::JOB_DALC, JobDALC::COMPLETE_JOB, finishSocialJob},
    {ServerPlugin::JOB_DALC, JobDALC::GET_QUESTLINE_LOOT, collectQuestline},
};

}  // namespace

pugi::xml_node findJob(const Server& server, int id) {
  return findRecord(server, "JobBook.xml", "jobs", id);
}

std::optional<int> standingOf(const Server& server, const Player& player,
                              const pugi::xml_node& job) {
  const std::string_view target = job.attribute("target").value();
  if (target == "totalstars") return countStars(player);
  if (target == "guild") return guildIdOf(player) != 0;
  if (target != "job") return {};
  int done = 0, left = 0;
  for (const Json& id : player.state().at(CHARACTER_JOBS_COMPLETE)) done += isDaily(server, id);
  for (const Json& active : player.state().at(CHARACTER_JOBS_ACTIVE))
    if (isDaily(server, active.at(JOB_ID)) && active.at(JOB_ID) != idOf(job))
      ++(isFinished(server, active) ? done : left);
  // The task that counts the other tasks is finished when all of today's tasks are finished, even
  // if there are fewer than it requires.
  const bool isOfTheDay = idOf(job) == variable(server, "completeAllTasksJobID");
  return isOfTheDay && done > 0 && left == 0 ? job.attribute("count").as_int() : done;
}

bool isAhead(const Server& server, const Player& player, const pugi::xml_node& job) {
  const int id = idOf(job);
  return !isDaily(server, id) && !XMLReader::flag(job, "anew") && isNew(player, id);
}

int doneAhead(const Player& player, const pugi::xml_node& job) {
  return player.state().value(DONE_AHEAD, Json::object()).value(job.attribute("id").value(), 0);
}

void payJob(const Server& server, Player& player, int id, JobNotice notice) {
  if (!findEntry(player.state().at(CHARACTER_JOBS_ACTIVE), JOB_ID, id) ||
      !(isDaily(server, id) || isReadable(findJob(server, id))))
    return;
  const Json loot = closeJob(server, player, id);
  if (!player.session) return;
  // First send a list in which the job is already finished, so that the client doesn't announce it.
  if (notice == JobNotice::none)
    player.session->push(ServerPlugin::JOB_DALC, JobDALC::LOAD_START_JOBS, withJobs(player));
  player.session->push(ServerPlugin::JOB_DALC, JobDALC::GET_LOOT, loot);
}

void handOutJobs(const Server& server, Player& player) {
  handOutQuests(server, player);
  if (dayIsOver(player)) renewTasks(server, player);
}

// Updates players who are logged in at midnight.
static void startNewDay(Server& server, Player& player) {
  if (!dayIsOver(player)) return;
  handOutJobs(server, player);
  push(player, ServerPlugin::JOB_DALC, JobDALC::DAILY_JOB_RESET, withJobs(player));
}

static const Hooks hooks{
    {.eachSecondFor = startNewDay, .order = -1}};  // runs before other daily updates

}  // namespace localserver
