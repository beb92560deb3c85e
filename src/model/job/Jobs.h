#pragma once

#include <functional>
#include <limits>
#include <memory>
#include <vector>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"

class JobRef;
class QuestlineRef;

// A job in progress.
struct JobData {
  int id = 0, progress = 0;
  double createDate = std::numeric_limits<double>::quiet_NaN();  // time when it was assigned
  bool isLooted = false, beenSeen = false, isActive = true;

  static std::shared_ptr<JobData> fromEsObject(const ServerObject& object);
  static int convertMonthString(std::string_view name);  // 1 for "Jan", 0 if unknown

  Record<JobRef> jobRef() const;  // null if it isn't in the catalogue
  bool isComplete() const;
};

// The player's jobs. Each update from the server replaces all of them.
class Jobs {
 public:
  using Active = std::vector<std::shared_ptr<JobData>>;

  Jobs(Active activeJobs, std::vector<int> completeJobs)
      : activeJobs_(std::move(activeJobs)), completeJobs_(std::move(completeJobs)) {}
  // Skips jobs for the social network if the platform doesn't support it.
  static Active activeJobsFromEsObject(const ServerObject& object);
  static std::vector<int> completeJobsFromEsObject(const ServerObject& object);
  // Returns a function that recognises the message with the reward for this job.
  static std::function<bool(const ServerObject&)> containsRewardFor(int job);

  const Active& activeJobs() const { return activeJobs_; }
  const std::vector<int>& completeJobs() const { return completeJobs_; }  // most recent last
  std::shared_ptr<JobData> getActiveJob(int id) const;
  int getActiveJobCount() const;  // number of unfinished quests
  // True if the player can collect the reward for any quest or daily task.
  bool canCollectQuest() const;
  bool canCollectDailyTask() const;
  // Returns the progress of the daily tasks, such as "3/7", or an empty string if there is none.
  std::string dailyProgress() const;
  bool isJobComplete(int id) const;
  bool isJobSeen(int id) const;
  // Updates only the progress. Does nothing if the job isn't active.
  void updateActiveJobProgress(const JobData& update);

  bool collectedFromTreasury = false, boughtFromTradingOrTraining = false, boughtSummons = false;

 private:
  Active activeJobs_;
  std::vector<int> completeJobs_;
};

// A questline that the player has started.
struct QuestlineData {
  int id = 0;
  bool isLooted = false;

  // Returns null if the object contains no questline.
  static std::shared_ptr<QuestlineData> fromEsObject(const ServerObject& object);

  Record<QuestlineRef> questlineRef() const;  // null if it isn't in the catalogue
  // True if all jobs are done, even if their rewards haven't been collected.
  bool isComplete(const Jobs& jobs) const;
};
