#pragma once

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"

class ItemTile;

// Shows an item with its name and description. If `zoom` is true, the item appears with an
// animation.
class ItemLootWindow : public GameSprite {
 public:
  explicit ItemLootWindow(const Ref<ItemData>& item, bool zoom = false, bool allowUse = false);

  ItemTile& itemTile() const { return *tile_; }

 private:
  ItemTile* tile_;
};

// Shows an item that has no special window of its own. For shards, adds a button that shows their
// pet.
class RevampedItemLootWindow : public BasicWindow {
 public:
  explicit RevampedItemLootWindow(const Ref<ItemData>& item, bool zoom = false,
                                  bool allowUse = false);

 private:
  void viewHero(int petID);
};
