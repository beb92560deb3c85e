#pragma once

#include <vector>

#include "ui/game/GameSprite.h"

class RowList;
class ZoneDifficultyRef;
class ZoneNodeTile;

// Lists the nodes of a zone in one difficulty. Initially scrolls to the last unlocked node.
class ZoneDifficultyPanel : public GameSprite {
 public:
  static constexpr int SPACE_BETWEEN_TILES = 10;

  ZoneDifficultyPanel(const ZoneDifficultyRef& difficulty, double width, double height);
  ~ZoneDifficultyPanel() override;

  const std::vector<Ref<ZoneNodeTile>>& tiles() const { return tiles_; }
  ZoneNodeTile* getZoneNodeTileByID(int index) const;  // null if `index` is out of range
  ZoneNodeTile* getLastNode() const { return getZoneNodeTileByID(lastOpenIndex()); }
  void scrollToNode(int number, bool animated = false);  // `number` starts at 1
  void update() override;

 private:
  int lastOpenIndex() const;
  void scrollToLastNode(bool animated = false);

  const int zoneID_, type_;
  std::vector<Ref<ZoneNodeTile>> tiles_;
  Ref<RowList> list_;
};
