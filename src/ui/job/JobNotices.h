#pragma once

#include <optional>

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/Celebration.h"

class JobRef;

// Tells over the whole screen that a job was paid. A click closes it, and the job's story follows.
class JobCompletePopup : public Celebration {
 public:
  // `given` may differ from what the job promises: a pet that the player has comes as badges.
  explicit JobCompletePopup(Record<JobRef> job, const std::optional<ItemList>& given = {});
  void remove() override;

 private:
  const Record<JobRef> job_;
};

// A banner that looks in from the left edge for a moment: a job is finished. Its drawing gives the
// place, counted from the corner of the screen.
class QuestCompleteSlideOut : public GameSprite {
 public:
  explicit QuestCompleteSlideOut(const Record<JobRef>& job);

 private:
  void slideOut();
};

// What the player has just collected in the quests tab.
class RevampedJobCompleteWindow : public BasicWindow {
 public:
  explicit RevampedJobCompleteWindow(const ItemList& given);
  void remove() override;
};
