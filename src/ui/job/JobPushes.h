#pragma once

#include <optional>
#include <vector>

#include "model/item/ItemData.h"
#include "ui/menu/MenuPushes.h"

class GameSprite;
class JobRef;

// Keeps the player's jobs as the server tells them, and shows those that are finished.
class JobPushes : public MenuPushes {
 public:
  explicit JobPushes(MenuScreen& menu);

  // That window tells the player of this job's payment, for as long as it is open.
  void leaveTo(GameSprite& window, int jobID);

  struct Paid {
    Record<JobRef> job;
    std::optional<ItemList> given;
  };
  // Their popups wait for the end of the next wipe, or for SHOW_POPUPS.
  std::vector<Paid> justCompletedJobs;

 private:
  void onJobComplete(Message message);
  void onJobUpdate(Message message);
  void onJobStart(Message message);
  void onNextJob(Message message);
  void onDailyReset(Message message);
  void onJobSlideOut(Message message);
  void showCompletedJobs();

  Weak<GameSprite> collector_;
  int collected_ = 0;
};
