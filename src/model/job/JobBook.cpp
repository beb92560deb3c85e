/*
 * Loads jobs, the list of daily jobs and the questlines from one data file, and works out how far
 * a player has got in a questline. Questlines keep only job ids. Their progress is computed on
 * each call from the player's Jobs, so there is no state here to keep in step.
 */
#include "model/job/JobBook.h"

#include <algorithm>

#include "model/assets/AssetURL.h"
#include "model/job/Jobs.h"

using namespace XMLReader;

namespace {

bool contains(const std::vector<int>& jobs, int job) { return std::ranges::count(jobs, job) > 0; }

}  // namespace

QuestlineRef::QuestlineRef(const pugi::xml_node& questline)
    : BaseRef(integer(questline, "id"), text(questline, "name"), "",
              picturePath(questline, "thumbnail", AssetURL::JOB_THUMBNAIL),
              picturePath(questline, "icon", AssetURL::JOB_ICON)),
      IRewards(ItemData::fromXMLList(elements(questline, "rewards", "item"))),
      jobs_(JobBook::jobIDsFromXMLList(elements(questline, "job"))) {}

int QuestlineRef::getProgress(const Jobs& jobs) const {
  int completed = 0;
  for (int job : jobs_)
    if (contains(jobs.completeJobs(), job)) ++completed;
  return completed;
}

double QuestlineRef::getPercentageCompletion(const Jobs& jobs) const {
  // The cast avoids integer division, which would turn 3 of 4 into 0 instead of 0.75. An empty
  // questline gives 0, so it never counts as complete.
  return jobs_.empty() ? 0 : static_cast<double>(getProgress(jobs)) / jobs_.size();
}

std::shared_ptr<JobData> QuestlineRef::getMostRecentActiveJobData(const Jobs& jobs) const {
  // Goes backwards, so "most recent" means furthest along the questline, not latest by time.
  for (auto job = jobs_.rbegin(); job != jobs_.rend(); ++job)
    if (auto active = jobs.getActiveJob(*job)) return active;
  return nullptr;
}

Record<JobRef> QuestlineRef::getNextJobRef(const Jobs& jobs) const {
  for (int job : jobs_) {
    // Active jobs count as started, so the result is the first job that is neither active nor
    // completed.
    const bool hasStarted = contains(jobs.completeJobs(), job) || jobs.getActiveJob(job);
    if (!hasStarted) return JobBook::lookup(job);
  }
  return nullptr;
}

Record<JobRef> QuestlineRef::getLastJobRef() const {
  return jobs_.empty() ? nullptr : JobBook::lookup(jobs_.back());
}

void JobBook::init() {
  const pugi::xml_node book = XMLBook::needXML("JobBook.xml");
  build(elements(book, "jobs", "job"));
  // The ids are appended below, so a second init() would otherwise duplicate them.
  daily_.clear();
  for (const pugi::xml_node& jobs : elements(book, "jobs", "dailyJobs"))
    for (int job : jobIDsFromXMLList(elements(jobs, "job"))) daily_.push_back(job);
  questlines_.build(elements(book, "questlines", "questline"));
}

bool JobBook::isDaily(int job) { return contains(daily_, job); }

Record<QuestlineRef> JobBook::getQuestLineForJob(int job) {
  for (const Record<QuestlineRef>& questline : questlines_)
    if (contains(questline->jobs(), job)) return questline;
  return nullptr;
}

std::vector<int> JobBook::jobIDsFromXMLList(const Elements& elements) {
  std::vector<int> jobs;
  for (const pugi::xml_node& job : elements) jobs.push_back(integer(job, "id"));
  return jobs;
}
