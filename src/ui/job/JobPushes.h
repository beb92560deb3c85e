#pragma once

#include <memory>
#include <vector>

#include "ui/menu/MenuPushes.h"

struct JobData;

// Keeps the player's jobs as the server tells them, and shows those that are finished.
class JobPushes : public MenuPushes {
 public:
  explicit JobPushes(MenuScreen& menu);

  // Their popups wait for the end of the next wipe.
  std::vector<std::shared_ptr<JobData>> justCompletedJobs;

 private:
  void onJobComplete(Message news);
  void onJobUpdate(Message news);
  void onJobStart(Message news);
  void onNextJob(Message news);
  void onDailyReset(Message news);
  void onJobSlideOut(Message news);
  void showCompletedJobs();

  double lastJobUpdate_;
};
