#pragma once

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"

class ItemTile;

// Shows an item with its name and description. `zoom` plays an animation when the item appears.
class ItemLootWindow : public GameSprite {
 public:
  explicit ItemLootWindow(const Ref<ItemData>& item, bool zoom = false, bool allowUse = false);

  ItemTile& itemTile() const { return *tile_; }

 private:
  ItemTile* tile_;
};

// The window for items that don't have a special one. For shards, it has a button that shows their
// pet.
class RevampedItemLootWindow : public BasicWindow {
 public:
  explicit RevampedItemLootWindow(const Ref<ItemData>& item, bool zoom = false,
                                  bool allowUse = false);

 private:
  void viewHero(int petID);
};
