#pragma once

#include <vector>

#include "model/book/BaseBook.h"
#include "ui/game/Page.h"

class Clip;
class GuildZoneRaidTracker;
class MapScroll;
class Panel;
class RevampedGuildRaidBattleRef;
class RevampedGuildZoneTile;
class ServerObject;

// The map behind the guild's portal, with its raids and spirit wells, beside the raid tracker.
class RevampedGuildZonePage : public Page {
 public:
  RevampedGuildZonePage();
  ~RevampedGuildZonePage() override;
  void remove() override;

  const std::vector<int>& completedRaidIDs() const { return completed_; }
  void addCompletedRaid(int zoneID);

  // In place of the one that is open.
  void showRaidPopup(const Ref<GameSprite>& popup);
  // Wakes the deep, for as long as the page lasts.
  void openDangerRoom();
  // Scrolls until the tile stands clear of the tracker.
  void reveal(const RevampedGuildZoneTile& tile);

  // The battle that a reset leads to again.
  Record<RevampedGuildRaidBattleRef> battleRef;

 private:
  void loadCompleted();
  void loadZones(DisplayObject& spot);
  void buildTiles(const ServerObject& records);
  void checkUnlocks();
  void fitScreen();
  void replay();

  std::vector<int> completed_;
  std::vector<Ref<RevampedGuildZoneTile>> tiles_;
  const Ref<Panel> panel_;
  const Ref<Sprite> world_, scenery_;
  const Ref<MapScroll> scroll_;
  const Ref<Clip> dangerRoom_;
  const Ref<GuildZoneRaidTracker> tracker_;
  Weak<GameSprite> raidPopup_;
};
