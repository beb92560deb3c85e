#pragma once

#include <vector>

#include "ui/game/GameSprite.h"

class RowList;
class ZoneDifficultyRef;
class ZoneNodeTile;

// The nodes of one difficulty of a zone, as a list. It opens at the furthest one that is open.
class ZoneDifficultyPanel : public GameSprite {
 public:
  static constexpr int SPACE_BETWEEN_TILES = 10;

  ZoneDifficultyPanel(const ZoneDifficultyRef& difficulty, double width, double height);
  ~ZoneDifficultyPanel() override;

  const std::vector<Ref<ZoneNodeTile>>& tiles() const { return tiles_; }
  ZoneNodeTile* getZoneNodeTileByID(int index) const;  // counted from 0; none outside the list
  ZoneNodeTile* getLastNode() const { return getZoneNodeTileByID(lastOpenIndex()); }
  void scrollToNode(int number, bool animated = false);  // counted from 1
  void update() override;

 private:
  int lastOpenIndex() const;

  const int zoneID_, type_;
  std::vector<Ref<ZoneNodeTile>> tiles_;
  Ref<RowList> list_;
};
