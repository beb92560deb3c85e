#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class RevampedDropdown;
class RevampedGuildRaidData;
class RevampedGuildRaidHealthBar;
class RevampedGuildRaidRef;
class RevampedGuildZoneTile;

// A compact window for a raid or a spirit well, opened by a row of the tracker. Ignores the back
// key, and stays open until another one replaces it.
class RaidTrackerZemboPopup : public GameSprite {
 public:
  explicit RaidTrackerZemboPopup(RevampedGuildZoneTile& tile);
  ~RaidTrackerZemboPopup() override;

  void update() override;

 private:
  void connectButtons();
  void showOnMap();
  void showTier();
  void createHealthBar();
  void createDifficultyList();
  void showRaid();
  void showProgress(const RevampedGuildRaidData& raid);
  void showWell();
  void setHealth(double value);

  const Ref<RevampedGuildZoneTile> tile_;
  Record<RevampedGuildRaidRef> raid_;  // the raid at the guild's tier
  RevampedGuildRaidHealthBar* bar_;
  RevampedDropdown* difficultyDrop_;
  // True during a raid. Stays true during the cooldown if the raid ended while this window was
  // open.
  bool followsRaid_ = false;
};
