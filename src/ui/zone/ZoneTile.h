#pragma once

#include "model/book/BaseBook.h"
#include "ui/game/GameSprite.h"

class Asset;
class CountDownTimer;
class ZoneRef;

// A zone on the world map. Shows whether the zone is locked, open or completed in the selected
// difficulty.
class ZoneTile : public GameSprite {
 public:
  explicit ZoneTile(Record<ZoneRef> zone);
  ~ZoneTile() override;

  const Record<ZoneRef>& zoneRef() const { return zone_; }
  // Updates the tile for the currently selected difficulty.
  void createTimerAndTile();
  void update() override;
  void playUnlockTransition();

 private:
  void fillMarker();
  void addOverlay();
  void addHitbox();
  void addFeedback(Sprite& hitbox);
  void showMarker(bool completed);
  void showResetTime();
  void onClick();
  std::string whyLocked() const;
  Record<ZoneRef> previousZone() const;
  void sparkle();

  const Record<ZoneRef> zone_;
  Ref<Asset> overlay_;
  Ref<CountDownTimer> countdown_;
  int difficulty_ = 0;
  bool unlocked_ = false;
};
