#pragma once

#include <optional>

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/Celebration.h"
#include "ui/game/Visitor.h"

class JobRef;
struct JobData;

// Tells over the whole screen that a job was paid. A click closes it, and the job's story follows.
class JobCompletePopup : public Celebration {
 public:
  // `given` may differ from what the job promises: a pet that the player has comes as badges.
  explicit JobCompletePopup(const JobData& job, const std::optional<ItemList>& given = {});
  void remove() override;
  const Record<JobRef>& job() const { return job_; }

 private:
  const Record<JobRef> job_;
};

// A banner that looks in from the left edge for a moment, once there is room: a job is finished.
class QuestCompleteSlideOut : public Visitor {
 public:
  explicit QuestCompleteSlideOut(const JobData& job);

 private:
  static constexpr double STAY = 1500, ENOUGH = 600;

  std::optional<Rect> settle(const FreeRoom& room) override;
  std::optional<Rect> besideResult(const FreeRoom& room) const;
  void enter() override;
  void stay(double milliseconds) override;
  void slideOut();
  void endWithReward(int job);
  double way() const;

  double timeLeft_ = STAY;  // milliseconds
};

// What the player has just collected in the quests tab.
class RevampedJobCompleteWindow : public BasicWindow {
 public:
  explicit RevampedJobCompleteWindow(const ItemList& given);
  void remove() override;
};
