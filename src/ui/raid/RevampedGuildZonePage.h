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

// The map of the guild's raids and spirit wells, with the raid tracker beside it.
class RevampedGuildZonePage : public Page {
 public:
  RevampedGuildZonePage();
  ~RevampedGuildZonePage() override;
  void remove() override;

  const std::vector<int>& completedRaidIDs() const { return completed_; }
  void addCompletedRaid(int zoneID);

  // Replaces the popup that is currently open.
  void showRaidPopup(const Ref<GameSprite>& popup);
  // Starts the animation of the danger room, which runs until the page closes.
  void openDangerRoom();
  // Scrolls the map so that the tracker doesn't cover the tile.
  void reveal(const RevampedGuildZoneTile& tile);

  // The battle to start again after BattleEvent::BATTLE_RESET.
  Record<RevampedGuildRaidBattleRef> battleRef;

 private:
  void loadCompletedRaids();
  void loadZones(DisplayObject& loadingArea);
  Sprite& addLoadingArea();
  void buildTiles(const ServerObject& records);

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
