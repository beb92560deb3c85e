#pragma once

#include <string>

#include "ui/basicwindow/DrawnWindow.h"
#include "ui/dialog/Celebration.h"

class DALCEvent;

// The stars won in each zone, the level cap that they give the pets, and their rewards to claim.
class StarLevelWindow : public DrawnWindow {
 public:
  StarLevelWindow();

 private:
  void createZoneStrip();
  void refreshBottomBar();
  void onChestClick();
  void claim();
  void onClaimed(DALCEvent& answer);

  std::string instruction_;  // as it is drawn, with "##" for the stars that are missing
  GameSprite* chestBtn_;
};

// Tells that the pets' level cap has risen, until a click or, with `autoClose`, for a moment.
class StarLevelUpPopup : public Celebration {
 public:
  explicit StarLevelUpPopup(int cap, bool autoClose = true);
};
