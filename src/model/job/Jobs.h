#pragma once

#include <functional>
#include <limits>
#include <memory>
#include <vector>

#include "es/ServerObject.h"
#include "model/book/BaseBook.h"

class JobRef;
class QuestlineRef;

// A job that the player works on.
struct JobData {
  int id = 0, progress = 0;
  double createDate = std::numeric_limits<double>::quiet_NaN();  // when the player got it
  bool isLooted = false, beenSeen = false, isActive = true;

  static std::shared_ptr<JobData> fromEsObject(const ServerObject& object);
  static int convertMonthString(std::string_view name);  // "Jan" is 1; 0 for other texts

  Record<JobRef> jobRef() const;  // none for a job that the catalogue lacks
  bool isComplete() const;
};

// The player's jobs, as the server last sent them. Each message replaces them as a whole.
class Jobs {
 public:
  using Active = std::vector<std::shared_ptr<JobData>>;

  Jobs(Active activeJobs, std::vector<int> completeJobs)
      : activeJobs_(std::move(activeJobs)), completeJobs_(std::move(completeJobs)) {}
  // Without those for which this platform lacks the social network.
  static Active activeJobsFromEsObject(const ServerObject& object);
  static std::vector<int> completeJobsFromEsObject(const ServerObject& object);
  // Tells the payment of this job from those that the server makes by itself. A server need not
  // list what it has paid, and may give it anew at once.
  static std::function<bool(const ServerObject&)> payment(int job);

  const Active& activeJobs() const { return activeJobs_; }
  const std::vector<int>& completeJobs() const { return completeJobs_; }  // the latest at the end
  std::shared_ptr<JobData> getActiveJob(int id) const;
  int getActiveJobCount() const;  // quests that are still to be done
  // Whether a daily task, or else a quest, is finished and its reward not yet collected.
  bool canCollect(bool daily) const;
  // "3/7", of the job that counts the daily tasks; empty when the player has no such job.
  std::string dailyProgress() const;
  bool isJobComplete(int id) const;
  bool isJobSeen(int id) const;
  // Takes the progress alone, and only for a job that the player works on.
  void updateActiveJobProgress(const JobData& update);

  bool collectedFromTreasury = false, boughtFromTradingOrTraining = false, boughtSummons = false;

 private:
  Active activeJobs_;
  std::vector<int> completeJobs_;
};

// A questline that the player has begun.
struct QuestlineData {
  int id = 0;
  bool isLooted = false;

  // None for an object that names no questline.
  static std::shared_ptr<QuestlineData> fromEsObject(const ServerObject& object);

  Record<QuestlineRef> questlineRef() const;  // none for one that the catalogue lacks
  // Whether every step is done, collected or not.
  bool isComplete(const Jobs& jobs) const;
};
