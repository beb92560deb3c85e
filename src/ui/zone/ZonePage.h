#pragma once

#include <vector>

#include "ui/game/Page.h"

class Asset;
class GameContainer;
class MapScroll;
class Panel;
class ZoneTile;

// The world map of the campaign, which scrolls horizontally. It starts at the zone of the last
// battle.
class ZonePage : public Page {
 public:
  ZonePage();
  ~ZonePage() override;

  void update() override;
  void updateVisibility();
  ZoneTile* getTile(int zoneID) const;         // null until the map has loaded
  bool isOpening() const { return opening_; }  // true while a new zone is being revealed

 private:
  void onShown();
  void onTutorialProgress();
  void followGame();
  void loadMap();
  void build();
  void showMap();
  Point worldSize() const;
  void fitScreen();
  void scrollToZone(const ZoneTile& tile, double seconds = 0);
  void onDifficultyChange();
  void onBattleClosed();
  void unlockNextZone();
  void openZone();
  int countCompletedZones() const;

  Ref<Asset> asset_;
  Ref<Panel> panel_;
  Ref<GameContainer> container_;
  Ref<MapScroll> scroll_;
  std::vector<Ref<ZoneTile>> tiles_;
  int completedZones_ = 0;   // when the last battle started or closed
  Ref<ZoneTile> newlyOpen_;  // new zone that the player hasn't seen yet
  bool opening_ = false;
};
