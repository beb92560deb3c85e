#pragma once

#include <optional>
#include <vector>

#include "model/item/ItemData.h"
#include "ui/menu/MenuPushes.h"

class GameSprite;
class JobRef;

// Updates the player's jobs with the server's messages, and announces finished jobs.
class JobPushes : public MenuPushes {
 public:
  explicit JobPushes(MenuScreen& menu);

  // While `window` is open, JobPushes doesn't announce the reward of this job.
  void delegateNotice(GameSprite& window, int jobID);

  struct Paid {
    Record<JobRef> job;
    std::optional<ItemList> given;  // the rewards, if it is known which of them are for this job
  };
  // Jobs to announce after the next screen transition, or on MenuScreen::SHOW_POPUPS.
  std::vector<Paid> justCompletedJobs;

 private:
  void onJobComplete(Message message);
  void announceJob(const Record<JobRef>& job, const std::optional<ItemList>& given);
  void onJobUpdate(Message message);
  void onJobStart(Message message);
  void onNextJob(Message message);
  void onDailyReset(Message message);
  void onJobSlideOut(Message message);
  void showCompletedJobs();

  Weak<GameSprite> announcer_;
  int delegatedJob_ = 0;
};
