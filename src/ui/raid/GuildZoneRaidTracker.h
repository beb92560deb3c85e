#pragma once

#include <vector>

#include "ui/game/GameSprite.h"

class DALCEvent;
class RevampedGuildZoneTile;
class RowList;

// The panel at the right edge of the guild's map. Shows a row for each raid and spirit well, and a
// button that collects the loot of all wells.
class GuildZoneRaidTracker : public GameSprite {
 public:
  static constexpr double WIDTH = 196;

  GuildZoneRaidTracker();
  ~GuildZoneRaidTracker() override;

  void setTiles(const std::vector<Ref<RevampedGuildZoneTile>>& tiles);

 private:
  void layOut();
  void fillList();
  bool hasLoot() const;
  void onTileChange();
  void offerLoot();
  void lootAll();
  void onLooted(DALCEvent& reply);

  std::vector<Ref<RevampedGuildZoneTile>> tiles_;
  RowList* list_ = nullptr;
  bool offersLoot_ = false;
  double height_;  // height of the screen at the last layout
};
