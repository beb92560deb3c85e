/*
 * Turns the server's job lists into objects and works out which jobs are finished, seen or ready
 * for collection. The two static readers extract the active and the completed jobs from a message,
 * and their results are what the constructor of Jobs takes. A JobData holds only the state of a
 * job, while its goal comes from JobBook by id, so completeness is worked out again at each call.
 * Questlines build on this: they are complete when Jobs reports each of their jobs as complete.
 */
#include "model/job/Jobs.h"

#include <algorithm>
#include <cmath>

#include "es/EsConstants.h"
#include "model/app/AppInfo.h"
#include "model/job/JobBook.h"
#include "runtime/core/Numbers.h"
#include "utility/Dates.h"

using namespace EsConstants;

namespace {

// Returns the number at this position, or NaN if there is none.
double numberAt(std::string_view text, std::size_t start, std::size_t length) {
  // The check comes first because substr throws if the start is beyond the end of the text.
  return start + length > text.size() ? NAN : toNumber(text.substr(start, length));
}

// Reads a local time in one of these formats, and ignores the time zone:
//   2016-03-21 14:05:09.0
//   Mon Mar 21 14:05:09 PDT 2016
double readCreateDate(std::string_view date) {
  // The first four characters decide the format: "2016" is a number, but "Mon " isn't, and then
  // the year is expected at position 24.
  const bool startsWithYear = !std::isnan(numberAt(date, 0, 4));
  const double year = numberAt(date, startsWithYear ? 0 : 24, 4);
  if (std::isnan(year)) return NAN;  // also if the text is too short

  // In the format with names, a year at position 24 means that the text has at least 28
  // characters, so substr(4, 3) can't throw here.
  const double month =
      startsWithYear ? numberAt(date, 5, 2) : JobData::convertMonthString(date.substr(4, 3));
  // The rest has the same position in both formats.
  const double day = numberAt(date, 8, 2);
  const double hour = numberAt(date, 11, 2);
  const double minute = numberAt(date, 14, 2);
  const double second = numberAt(date, 17, 2);
  for (double part : {month, day, hour, minute, second})
    if (std::isnan(part)) return NAN;

  // The fields of tm count months from 0 and years from 1900, so March 2016 becomes 2 and 116.
  return Util::fromLocalFields({.tm_sec = toInt(second),
                                .tm_min = toInt(minute),
                                .tm_hour = toInt(hour),
                                .tm_mday = toInt(day),
                                .tm_mon = toInt(month) - 1,
                                .tm_year = toInt(year) - 1900});
}

bool canBeCollected(const JobData& job) { return job.isComplete() && !job.isLooted; }

// Returns false for jobs that need the social network on platforms without it.
bool isSupported(const JobData& job) {
  const bool hasSocialNetwork = !AppInfo::isWeb() && !AppInfo::isDesktop();
  const Record<JobRef> record = job.jobRef();
  // A job without a catalogue record is kept, because its objective is unknown.
  return hasSocialNetwork || !record || record->objective() != JobRef::OBJ_FACEBOOK;
}

}  // namespace

// A date that can't be read leaves createDate as NaN, but the job is created all the same.
std::shared_ptr<JobData> JobData::fromEsObject(const ServerObject& object) {
  return std::make_shared<JobData>(
      JobData{.id = object.getInteger(JOB_ID),
              .progress = object.getInteger(JOB_PROGRESS),
              .createDate = readCreateDate(object.getString(JOB_CREATE_DATE, "")),
              .isLooted = object.getBoolean(JOB_ISLOOTED),
              .beenSeen = object.getBoolean(JOB_BEEN_SEEN),
              .isActive = object.getBoolean(JOB_IS_ACTIVE)});
}

// Compares the first three letters and is case-sensitive. getMonthName counts from 0 and the
// result from 1, so "Mar" is found at index 2 and gives 3.
int JobData::convertMonthString(std::string_view name) {
  for (int month = 0; month < 12; ++month)
    if (Util::getMonthName(month).substr(0, 3) == name) return month + 1;
  return 0;
}

Record<JobRef> JobData::jobRef() const { return JobBook::lookup(id); }

// Progress may exceed the goal: 6 of 5 is complete too. A job without a catalogue record is never
// complete, whatever its progress is.
bool JobData::isComplete() const {
  const Record<JobRef> job = jobRef();
  return job && progress >= job->count();
}

Jobs::Active Jobs::activeJobsFromEsObject(const ServerObject& object) {
  Active jobs;
  for (const ServerObject& entry : object.getObjects(CHARACTER_JOBS_ACTIVE)) {
    const std::shared_ptr<JobData> job = JobData::fromEsObject(entry);
    if (isSupported(*job)) jobs.push_back(job);
  }
  return jobs;
}

std::vector<int> Jobs::completeJobsFromEsObject(const ServerObject& object) {
  return object.getIntegers(CHARACTER_JOBS_COMPLETE);
}

// The returned function holds its own copy of the id and reads both lists from the message it is
// given, so it doesn't depend on a Jobs object. It rejects a message only if the job is active
// there, isn't looted and isn't in the completed list.
std::function<bool(const ServerObject&)> Jobs::containsRewardFor(int job) {
  return [job](const ServerObject& message) {
    // A completed job may also be active, because the server may assign it again immediately.
    const bool isCompleted = std::ranges::count(completeJobsFromEsObject(message), job) > 0;
    if (isCompleted) return true;

    // The server may also omit a completed job, so the job only has to be gone.
    const auto waitsForReward = [job](const auto& active) {
      return active->id == job && !active->isLooted;
    };
    // Also true if the list is empty. Jobs that activeJobsFromEsObject skips count as gone.
    return std::ranges::none_of(activeJobsFromEsObject(message), waitsForReward);
  };
}

// Returns the stored object, not a copy, so the caller sees later changes of progress. If an id
// occurs twice, the first entry wins.
std::shared_ptr<JobData> Jobs::getActiveJob(int id) const {
  const auto job = std::ranges::find(activeJobs_, id, &JobData::id);
  return job == activeJobs_.end() ? nullptr : *job;
}

// A quest whose goal is reached no longer counts, even if its reward is still waiting.
int Jobs::getActiveJobCount() const {
  int count = 0;
  for (const auto& job : activeJobs_)
    if (!JobBook::isDaily(job->id) && !job->isComplete()) ++count;
  return count;
}

bool Jobs::canCollectQuest() const {
  for (const auto& job : activeJobs_)
    if (!JobBook::isDaily(job->id) && canBeCollected(*job)) return true;
  return false;
}

bool Jobs::canCollectDailyTask() const {
  for (const auto& job : activeJobs_)
    if (JobBook::isDaily(job->id) && canBeCollected(*job)) return true;
  return false;
}

// The first active job with this objective and target supplies the numbers, so the other daily
// tasks aren't counted here.
std::string Jobs::dailyProgress() const {
  for (const auto& active : activeJobs_) {
    const Record<JobRef> job = active->jobRef();
    if (!job) continue;
    // One of the tasks is to complete all others.
    const bool countsOtherTasks =
        job->objective() == JobRef::OBJ_DEFEAT && job->target() == JobRef::TARGET_JOB_ID;
    if (countsOtherTasks)
      return std::to_string(active->progress) + "/" + std::to_string(job->count());
  }
  return "";
}

// A job counts as complete as soon as its progress reaches the goal, before the server moves it to
// the completed list.
bool Jobs::isJobComplete(int id) const {
  const auto active = getActiveJob(id);
  return std::ranges::count(completeJobs_, id) > 0 || (active && active->isComplete());
}

// Completed jobs count as seen, whatever their flag was while they were active.
bool Jobs::isJobSeen(int id) const {
  const auto active = getActiveJob(id);
  return std::ranges::count(completeJobs_, id) > 0 || (active && active->beenSeen);
}

// Changes the shared objects in place, so pointers from getActiveJob show the new progress, and
// isComplete may change its answer.
void Jobs::updateActiveJobProgress(const JobData& update) {
  for (const auto& job : activeJobs_)
    if (job->id == update.id) job->progress = update.progress;
}

std::shared_ptr<QuestlineData> QuestlineData::fromEsObject(const ServerObject& object) {
  if (!object.has(QUESTLINE_ID)) return nullptr;
  return std::make_shared<QuestlineData>(
      QuestlineData{object.getInteger(QUESTLINE_ID), object.getBoolean(QUESTLINE_ISLOOTED)});
}

Record<QuestlineRef> QuestlineData::questlineRef() const { return JobBook::getQuestLineByID(id); }

bool QuestlineData::isComplete(const Jobs& jobs) const {
  const Record<QuestlineRef> questline = questlineRef();
  // Without the check for an empty list, the loop below would find nothing unfinished and report
  // the questline as complete.
  if (!questline || questline->jobs().empty()) return false;

  for (int job : questline->jobs())
    if (!jobs.isJobComplete(job)) return false;
  return true;
}
