#pragma once

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"

class ItemTile;

// An item with its name and what it is good for. With `zoom` it pops in.
class ItemLootWindow : public GameSprite {
 public:
  explicit ItemLootWindow(const Ref<ItemData>& item, bool zoom = false, bool allowUse = false);

  ItemTile& itemTile() const { return *tile_; }

 private:
  ItemTile* tile_;
};

// The window of an item that has no window of its own kind. That of a shard leads to its pet.
class RevampedItemLootWindow : public BasicWindow {
 public:
  explicit RevampedItemLootWindow(const Ref<ItemData>& item, bool zoom = false,
                                  bool allowUse = false);

 private:
  void viewHero(int petID);
};
