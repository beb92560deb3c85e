#pragma once

#include "model/job/JobRef.h"

class Jobs;
struct JobData;

// A series of jobs with an additional reward at the end.
class QuestlineRef : public BaseRef, public IRewards {
 public:
  explicit QuestlineRef(const pugi::xml_node& questline);

  const std::vector<int>& jobs() const { return jobs_; }  // ids of the jobs in order

  // Returns the number of jobs whose reward has been collected.
  int getProgress(const Jobs& jobs) const;
  double getPercentageCompletion(const Jobs& jobs) const;  // 0 to 1
  bool isComplete(const Jobs& jobs) const { return getPercentageCompletion(jobs) == 1; }
  // These functions return null if there is no such job.
  std::shared_ptr<JobData> getMostRecentActiveJobData(const Jobs& jobs) const;
  Record<JobRef> getNextJobRef(const Jobs& jobs) const;
  Record<JobRef> getLastJobRef() const;

 private:
  std::vector<int> jobs_;
};

class JobBook : public Catalogue<JobRef> {
 public:
  static void init();
  static bool isDaily(int job);
  static Record<QuestlineRef> getQuestLineForJob(int job);
  static Record<QuestlineRef> getQuestLineByID(int id) { return questlines_.lookup(id); }
  static std::vector<int> jobIDsFromXMLList(const XMLReader::Elements& elements);

 private:
  static inline std::vector<int> daily_;
  static inline RecordList<QuestlineRef> questlines_;
};
