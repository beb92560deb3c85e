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

// Removes all entries from a list in the player's state for which `matches` returns true.
void eraseFrom(Json& list, const std::function<bool(const Json&)>& matches) {
  std::erase_if(list.get_ref<Json::array_t&>(), matches);
}

// Adds a job to the player's active jobs.
void begin(const Server& server, Player& player, int id) {
  const pugi::xml_node job = findJob(server, id);
  const int progress = standingOf(server, player, job).value_or(doneAhead(player, job));
  const int needed = job.attribute("count").as_int();
  player.state()
      .at(CHARACTER_JOBS_ACTIVE)
      .push_back({{JOB_ID, id},
                  {JOB_PROGRESS, std::min(progress, needed)},
                  {JOB_ISLOOTED, false},
                  {JOB_BEEN_SEEN, false},
                  {JOB_IS_ACTIVE, true},
                  {JOB_CREATE_DATE, dateText(Loop::wallClock())}});
}

// Returns the previous step in the questline, or 0 if there is none. Skips steps for the social
// network, which only phones show, and steps that aren't in the data.
int stepBefore(const Server& server, int job) {
  for (const pugi::xml_node& line : book(server).child("questlines").children("questline")) {
    int before = 0;
    for (const pugi::xml_node& step : line.children("job")) {
      if (idOf(step) == job) return before;

      const pugi::xml_node quest = findJob(server, idOf(step));
      const bool isSocial = quest.attribute("objective").value() == std::string_view("facebook");
      if (quest && !isSocial) before = idOf(step);
    }
  }
  return 0;
}

// True if the player has collected all jobs that this one requires.
bool hasRequiredJobs(const Server& server, const Player& player, const pugi::xml_node& job) {
  std::vector<int> required = XMLReader::ids(job, "jobsReq");
  if (required.empty()) required = {stepBefore(server, idOf(job))};
  constexpr int NONE = 0;  // stands for "no required job"
  return std::ranges::all_of(
      required, [&](int other) { return other == NONE || isCollected(player, other); });
}

// True if the player can receive this job now. Reports jobs in the data file that nobody can do.
bool isAvailable(const Server& server, const Player& player, const pugi::xml_node& job) {
  const int id = idOf(job);
  if (!canBeDone(job)) {
    logLine("quest " + std::to_string(id) + " can't be completed on this server");
    return false;
  }
  return isNew(player, id) && hasRequiredJobs(server, player, job);
}

bool dayIsOver(const Player& player) {
  const std::string begun = player.state().at(CHARACTER_LAST_DAILY_JOB_UPDATE);
  return !begun.starts_with(today());
}

// Gives the player the rewards of finished tasks, and removes all daily tasks.
void endTasks(const Server& server, Player& player) {
  const Json jobs = player.state().at(CHARACTER_JOBS_ACTIVE);  // payJob() changes the original
  for (const Json& job : jobs) {
    const int id = job.at(JOB_ID);
    if (isDaily(server, id) && isFinished(server, job)) payJob(server, player, id);
  }
  eraseFrom(player.state().at(CHARACTER_JOBS_ACTIVE),
            [&](const Json& job) { return isDaily(server, job.at(JOB_ID)); });
  eraseFrom(player.state().at(CHARACTER_JOBS_COMPLETE),
            [&](const Json& id) { return isDaily(server, id); });
}

// Returns the daily tasks that the player can do, except those that count other tasks.
std::vector<int> possibleTasks(const Server& server, const Player& player) {
  std::vector<int> tasks;
  for (const pugi::xml_node& task : book(server).child("jobs").child("dailyJobs").children("job")) {
    const pugi::xml_node job = findJob(server, idOf(task));
    const bool membersOnly = XMLReader::flag(job, "membersOnly");
    if (membersOnly && !guildIdOf(player)) continue;

    const bool countsOthers = job.attribute("target").value() == std::string_view("job") ||
                              idOf(task) == variable(server, "completeAllTasksJobID");
    if (!countsOthers && isAvailable(server, player, job)) tasks.push_back(idOf(task));
  }
  return tasks;
}

// Returns up to `count` of the daily tasks that the player can do. Each day, the selection starts
// one task later, and continues at the beginning of the list.
std::vector<int> tasksForToday(const Server& server, const Player& player, std::size_t count) {
  std::vector<int> tasks = possibleTasks(server, player);
  if (tasks.empty()) return tasks;

  const auto day = static_cast<std::size_t>(Loop::wallClock() / DAY);
  std::ranges::rotate(tasks, tasks.begin() + day % tasks.size());
  tasks.resize(std::min(count, tasks.size()));
  return tasks;
}

// Replaces the daily tasks.
void renewTasks(const Server& server, Player& player) {
  endTasks(server, player);
  player.state()[CHARACTER_LAST_DAILY_JOB_UPDATE] = dateText(Loop::wallClock());

  // One of the daily tasks is to complete all others. Its "count" says how many others there are.
  const int completeAll = variable(server, "completeAllTasksJobID");
  constexpr unsigned USUAL_COUNT = 7;
  const unsigned count = findJob(server, completeAll).attribute("count").as_uint(USUAL_COUNT);
  for (int task : tasksForToday(server, player, count)) begin(server, player, task);

  // Begin this task last, because advanceJobs() updates the jobs in the order of the list.
  if (isDaily(server, completeAll)) begin(server, player, completeAll);
}

// Begins the questlines of all active quests, because clients show a quest only if its questline
// has begun.
//
// Questlines without an active quest must not begin. If a completed questline gets a new id in the
// data file, the player could otherwise collect its reward again.
void beginQuestlines(const Server& server, Player& player) {
  Json& begun = player.state().at(QUESTLINE_QUESTLINES);
  for (const Json& active : player.state().at(CHARACTER_JOBS_ACTIVE)) {
    for (const pugi::xml_node& line : book(server).child("questlines").children("questline")) {
      const bool containsQuest = withId(line, active.at(JOB_ID));
      const bool hasBegun = findEntry(begun, QUESTLINE_ID, idOf(line));
      if (containsQuest && !hasBegun)
        begun.push_back({{QUESTLINE_ID, idOf(line)}, {QUESTLINE_ISLOOTED, false}});
    }
  }
}

void handOutQuests(const Server& server, Player& player) {
  for (const pugi::xml_node& job : book(server).child("jobs").children("job"))
    if (!isDaily(server, idOf(job)) && isAvailable(server, player, job))
      begin(server, player, idOf(job));
  beginQuestlines(server, player);
}

// Adds the player's jobs to a message.
Json withJobs(const Player& player, Json message = Json::object()) {
  for (std::string_view key : {CHARACTER_JOBS_ACTIVE, CHARACTER_JOBS_COMPLETE, QUESTLINE_QUESTLINES,
                               CHARACTER_LAST_DAILY_JOB_UPDATE})
    message[key] = player.state().at(key);
  return message;
}

// Completes a job and gives the player its reward. Returns the reply.
Json closeJob(const Server& server, Player& player, int id) {
  eraseFrom(player.state().at(CHARACTER_JOBS_ACTIVE),
            [id](const Json& job) { return job.at(JOB_ID) == id; });
  player.state().at(CHARACTER_JOBS_COMPLETE).push_back(id);
  handOutQuests(server, player);

  const Json given = giveRewards(server, player, findJob(server, id).child("rewards"));
  return withJobs(player, withTotals(player, given));
}

Json collectJob(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const int id = request.getInteger(JOB_ID);
  const Json* job = findEntry(player.state().at(CHARACTER_JOBS_ACTIVE), JOB_ID, id);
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
  Json* job = findEntry(jobs, JOB_ID, request.getInteger(JOB_ID));
  if (job) (*job)[JOB_BEEN_SEEN] = true;
  return nullptr;
}

// The server can't check what happens in the social network, so it believes the client. The request
// contains the job's target instead of its id.
Json finishSocialJob(Session& session, const ServerObject& request) {
  constexpr int LOG_IN = 18, LIKE = 19;
  switch (request.getInteger(JOB_ID)) {
    case LOG_IN:
      reportDeed(*session.player, {.kind = Deed::SOCIAL_LOG_IN});
      return nullptr;
    case LIKE:
      reportDeed(*session.player, {.kind = Deed::SOCIAL_LIKE});
      return nullptr;
    default:
      throw Refusal{ErrorCode::JOB_INVALID};
  }
}

const Answers answers{
    {ServerPlugin::JOB_DALC, JobDALC::GET_LOOT, collectJob},
    {ServerPlugin::JOB_DALC, JobDALC::SEEN_JOB, seeJob},
    {ServerPlugin::JOB_DALC, JobDALC::COMPLETE_JOB, finishSocialJob},
    {ServerPlugin::JOB_DALC, JobDALC::GET_QUESTLINE_LOOT, collectQuestline},
};

struct TaskCount {
  int finished = 0, unfinished = 0;
};

// Counts the player's daily tasks, except the active one with the id `excluded`.
TaskCount countTasks(const Server& server, const Player& player, int excluded) {
  TaskCount count;
  for (const Json& id : player.state().at(CHARACTER_JOBS_COMPLETE))
    if (isDaily(server, id)) ++count.finished;
  for (const Json& active : player.state().at(CHARACTER_JOBS_ACTIVE)) {
    const int id = active.at(JOB_ID);
    if (!isDaily(server, id) || id == excluded) continue;
    if (isFinished(server, active))
      ++count.finished;
    else
      ++count.unfinished;
  }
  return count;
}

// Returns the progress of a job that counts the player's finished daily tasks.
int progressInTasks(const Server& server, const Player& player, const pugi::xml_node& job) {
  const TaskCount tasks = countTasks(server, player, idOf(job));
  const bool allAreFinished = tasks.finished > 0 && tasks.unfinished == 0;

  // On some days there are fewer tasks than the job for completing all of them requires. It must be
  // possible to finish it even then.
  const bool isForAllTasks = idOf(job) == variable(server, "completeAllTasksJobID");
  if (isForAllTasks && allAreFinished) return job.attribute("count").as_int();
  return tasks.finished;
}

}  // namespace

pugi::xml_node findJob(const Server& server, int id) {
  return findRecord(server, "JobBook.xml", "jobs", id);
}

std::optional<int> standingOf(const Server& server, const Player& player,
                              const pugi::xml_node& job) {
  const std::string_view target = job.attribute("target").value();
  if (target == "totalstars") return countStars(player);
  if (target == "guild") return guildIdOf(player) ? 1 : 0;
  if (target == "job") return progressInTasks(server, player, job);
  return std::nullopt;
}

bool isAhead(const Server& server, const Player& player, const pugi::xml_node& job) {
  const int id = idOf(job);
  return !isDaily(server, id) && !XMLReader::flag(job, "anew") && isNew(player, id);
}

int doneAhead(const Player& player, const pugi::xml_node& job) {
  const Json progress = player.state().value(DONE_AHEAD, Json::object());
  return progress.value(job.attribute("id").value(), 0);
}

void payJob(const Server& server, Player& player, int id, JobNotice notice) {
  const bool isActive = findEntry(player.state().at(CHARACTER_JOBS_ACTIVE), JOB_ID, id);
  // If the data file contains a misspelt reward, keep the quest active until that is corrected. A
  // daily task can't wait, because it ends at midnight, so pay its other rewards.
  const bool canBePaid = isDaily(server, id) || isReadable(findJob(server, id));
  if (!isActive || !canBePaid) return;

  const Json loot = closeJob(server, player, id);
  // The client announces a job when its reward arrives, unless it already knows that the job is
  // finished. So to prevent the notice, first send the new state of all jobs.
  if (notice == JobNotice::none)
    push(player, ServerPlugin::JOB_DALC, JobDALC::LOAD_START_JOBS, withJobs(player));
  push(player, ServerPlugin::JOB_DALC, JobDALC::GET_LOOT, loot);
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
