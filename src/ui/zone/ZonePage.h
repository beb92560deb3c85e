#pragma once

#include <vector>

#include "ui/game/Page.h"

class Asset;
class GameContainer;
class MapScroll;
class Panel;
class ZoneTile;

// The world map of the campaign: as high as the screen, and scrolled sideways. It opens at the zone
// of the last battle, and then moves only for the player and for a new zone.
class ZonePage : public Page {
 public:
  ZonePage();
  ~ZonePage() override;

  void update() override;
  void updateVisibility();
  ZoneTile* getTile(int zoneID) const;         // none until the map has loaded
  bool isOpening() const { return opening_; }  // a zone, so that the player should see the map

 private:
  void onShown();
  void build();
  Point worldSize() const;
  void fitScreen();
  void scrollToZone(const ZoneTile& tile, double seconds = 0);
  void onDifficultyChange();
  void onBattleClosed();
  void openZone();
  int countCompletedZones() const;
  bool applyBackButtonRule();

  Ref<Asset> asset_;
  Ref<Panel> panel_;
  Ref<GameContainer> container_;
  Ref<MapScroll> scroll_;
  std::vector<Ref<ZoneTile>> tiles_;
  int zoneCount_ = 0;        // completed when the last battle began
  Ref<ZoneTile> newlyOpen_;  // until the player has seen its clouds part
  bool opening_ = false;
};
