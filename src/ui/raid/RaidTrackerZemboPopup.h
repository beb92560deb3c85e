#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class RevampedDropdown;
class RevampedGuildRaidHealthBar;
class RevampedGuildRaidRef;
class RevampedGuildZoneTile;

// What a row of the tracker opens: a raid or well in short. Nothing closes it but the next one, so
// it keeps to the strip below the map's places and lets the back key through.
class RaidTrackerZemboPopup : public GameSprite {
 public:
  explicit RaidTrackerZemboPopup(RevampedGuildZoneTile& tile);
  ~RaidTrackerZemboPopup() override;

  void update() override;

 private:
  void showTier();
  void showRaid();
  void showWell();
  void setHealth(double value);

  const Ref<RevampedGuildZoneTile> tile_;
  Record<RevampedGuildRaidRef> raid_;  // of the guild's tier
  RevampedGuildRaidHealthBar* bar_;
  RevampedDropdown* difficultyDrop_;
  bool counts_ = false;  // the raid runs, or has ended while this was open and rests
};
