#pragma once

#include "model/book/BaseBook.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/Celebration.h"

class JobRef;
struct JobData;

// Tells over the whole screen that a job was paid. A click closes it, and the job's story follows.
class JobCompletePopup : public Celebration {
 public:
  explicit JobCompletePopup(const JobData& job);
  void remove() override;

 private:
  const Record<JobRef> job_;
};

// A banner that looks in from the left edge for a moment: a job is finished.
class QuestCompleteSlideOut : public GameSprite {
 public:
  explicit QuestCompleteSlideOut(const JobData& job);

 private:
  void slideOut();
};

// What the player has just collected in the quests tab.
class RevampedJobCompleteWindow : public BasicWindow {
 public:
  explicit RevampedJobCompleteWindow(const JobRef& job);
  void remove() override;
};
