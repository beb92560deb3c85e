#pragma once

#include <optional>

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/Celebration.h"

class JobRef;

// A full-screen announcement of a completed job. Closes when clicked, and then shows the job's
// story.
class JobCompletePopup : public Celebration {
 public:
  // `given` lists the rewards that the player received. They may differ from the job's rewards,
  // because a pet that the player already has is replaced with badges.
  explicit JobCompletePopup(Record<JobRef> job, const std::optional<ItemList>& given = {});
  void remove() override;

 private:
  const Record<JobRef> job_;
};

// A banner that briefly slides in from the left edge of the screen when a job is finished.
class QuestCompleteSlideOut : public GameSprite {
 public:
  explicit QuestCompleteSlideOut(const Record<JobRef>& job);

 private:
  void slideIn();
  void slideOut();
};

// Shows the rewards that the player has just collected in the quests tab.
class RevampedJobCompleteWindow : public BasicWindow {
 public:
  explicit RevampedJobCompleteWindow(const ItemList& given);
  void remove() override;
};
