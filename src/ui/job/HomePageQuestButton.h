#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class JobNPCTile;
class JobRef;
class MenuScreen;

// The button on the main screen that opens the quests. It glows if a reward can be collected, and
// shows new quests beside it.
class HomePageQuestButton : public GameSprite {
 public:
  static constexpr int MAX_TILES = 5;

  explicit HomePageQuestButton(MenuScreen& menu);
  static HomePageQuestButton* current();  // null if nobody is logged in

  // True if a quest or questline has a reward to collect.
  static bool checkJobStatus();
  // Opens the quests tab if necessary. Also selects a job if `jobID` isn't 0.
  static void openQuests(int jobID = 0);

  void createTiles();
  void removeTileForJob(int jobID);
  JobNPCTile* getTile(int index = 0) const;  // null if out of range
  void makeIndicatorVisible(bool show);

 private:
  void update() override { makeIndicatorVisible(checkJobStatus()); }
  void addTile(const Record<JobRef>& job);

  std::vector<Ref<JobNPCTile>> tiles_;
};
