#pragma once

#include "model/job/JobRef.h"

class Jobs;
struct JobData;

// Jobs that follow each other, with a reward of their own at the end.
class QuestlineRef : public BaseRef, public IRewards {
 public:
  explicit QuestlineRef(const pugi::xml_node& questline);

  const std::vector<int>& jobs() const { return jobs_; }  // the ids of its steps in order

  // How far the player's jobs have come. Only jobs whose reward was collected count.
  int getProgress(const Jobs& jobs) const;
  double getPercentageCompletion(const Jobs& jobs) const;  // 0 to 1
  bool isComplete(const Jobs& jobs) const { return getPercentageCompletion(jobs) == 1; }
  // The last step that the player works on, the first not yet begun, and the last of all. Each may
  // be none.
  std::shared_ptr<JobData> getMostRecentActiveJobData(const Jobs& jobs) const;
  Record<JobRef> getNextJobRef(const Jobs& jobs) const;
  Record<JobRef> getLastJobRef() const;

 private:
  std::vector<int> jobs_;
};

class JobBook : public Catalogue<JobRef> {
 public:
  static void init();
  static bool isDaily(int job);  // whether it is one of the daily tasks
  static Record<QuestlineRef> getQuestLineForJob(int job);
  static Record<QuestlineRef> getQuestLineByID(int id) { return questlines_.lookup(id); }
  // The "id" of each element.
  static std::vector<int> jobIDsFromXMLList(const XMLReader::Elements& elements);

 private:
  static inline std::vector<int> daily_;
  static inline RecordList<QuestlineRef> questlines_;
};
