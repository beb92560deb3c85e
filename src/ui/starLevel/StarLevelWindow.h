#pragma once

#include <string>

#include "ui/basicwindow/DrawnWindow.h"
#include "ui/dialog/Celebration.h"

class DALCEvent;
class StarLevelData;

// Shows the stars that the player has won in each zone and the resulting level cap for pets. The
// player can claim rewards here.
class StarLevelWindow : public DrawnWindow {
 public:
  StarLevelWindow();

 private:
  void createZoneStrip();
  void refreshBottomBar();
  void showMissingStars(const StarLevelData& next);
  void showProgress(const std::string& instruction, const std::string& starCount);
  void showLevelCaps(const StarLevelData* next);
  void onChestClick();
  void claim();
  void onClaimed(DALCEvent& answer);

  std::string instruction_;  // text in the artwork, with "##" for the number of missing stars
  GameSprite* chestBtn_;
};

// Announces a higher level cap for pets. Closes when clicked, or by itself if `autoClose` is true.
class StarLevelUpPopup : public Celebration {
 public:
  explicit StarLevelUpPopup(int cap, bool autoClose = true);
};
