#pragma once

#include "model/book/BaseBook.h"
#include "ui/job/QuestWindowContent.h"

class DALCEvent;
class JobNPCTile;
class JobRef;
class QuestlineRef;
class StateButton;
struct JobData;

// The quests tab, with a tile for each questline and single quest, and the details of the selected
// quest. Dispatches `event::change` after showing the story of a new quest.
class JobWindow : public QuestWindowContent {
 public:
  JobWindow();

  void setTile(int jobID);  // selects a job and scrolls to it
  JobNPCTile* getTile(int jobID) const;
  StateButton& lootButton() const;
  StateButton& gotoButton() const;

 private:
  void setup() override;
  void createTiles() override;
  void select(JobNPCTile& tile);
  // Deselects the quest. `anyJobs` says whether the player can select another one.
  void hideInfo(bool anyJobs = true);
  void showInfo();
  void markSeen();
  void tellStory();
  // `active` is null if the job isn't active.
  void showProgress(const JobData* active);
  void showQuestlineProgress();
  void showRewards(const JobData* active);
  void showChest(bool shown);
  void describe(const JobData* active, bool hasChest);
  void showActive(const JobData& active);
  void showTexts(const std::string& name, const std::string& desc, const std::string& lore);

  void collect();
  void onCollected(DALCEvent& reply);
  void collectQuestline();

  Sprite& info_;
  const double descY_;  // initial position of the description
  std::vector<Ref<JobNPCTile>> tiles_;
  Ref<JobNPCTile> selected_;
  Record<JobRef> job_;              // the job of the selected tile
  Record<QuestlineRef> questline_;  // the questline of the job, or null
};
