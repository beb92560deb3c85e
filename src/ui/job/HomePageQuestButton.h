#pragma once

#include "ui/game/GameSprite.h"

class JobNPCTile;
class MenuScreen;

// The main screen's way to the quests: it glows while a reward waits, and new quests stand beside
// it.
class HomePageQuestButton : public GameSprite {
 public:
  static constexpr int MAX_TILES = 5;

  explicit HomePageQuestButton(MenuScreen& menu);
  static HomePageQuestButton* current();  // none while nobody plays

  // Whether a quest or questline can be collected.
  static bool checkJobStatus();
  // Opens the quests tab, or finds it open, and selects the job if one is named.
  static void openQuests(int jobID = 0);

  void createTiles();
  void removeTileForJob(int jobID);
  JobNPCTile* getTile(int index = 0) const;  // none outside the row
  void makeIndicatorVisible(bool show);

 private:
  void update() override { makeIndicatorVisible(checkJobStatus()); }

  std::vector<Ref<JobNPCTile>> tiles_;
};
