#pragma once

#include <vector>

#include "ui/game/Page.h"

class Asset;
class GameContainer;
class Panel;
class ScrollBar;
class ZoneTile;

// The world map of the campaign: as high as the screen, and scrolled sideways.
class ZonePage : public Page {
 public:
  ZonePage();
  ~ZonePage() override;

  void update() override;
  void updateVisibility();
  ZoneTile* getTile(int zoneID) const;  // none until the map has loaded
  // The zone of the last battle or, where that is locked in the selected difficulty, an open one.
  void showOpenZone();
  void showBesideWindow(int zoneID);  // which would cover it

 private:
  void onShown();
  void build();
  void fitScreen();
  void onScroll();
  void scrollToZone(const ZoneTile& tile, bool animated = true);
  double positionOf(const ZoneTile& tile, double x) const;
  void onDifficultyChange();
  void onBattleClosed();
  int countCompletedZones() const;
  bool applyBackButtonRule();

  Ref<Asset> asset_;
  Ref<Panel> panel_;
  Ref<GameContainer> container_;
  Ref<ScrollBar> scrollBar_;  // not shown; it keeps the position
  std::vector<Ref<ZoneTile>> tiles_;
  double unit_ = 1;    // of the position, in units of the screen
  int zoneCount_ = 0;  // completed when the last battle began
};
