#pragma once

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"

class ItemTile;

// Shows an item with its name and description.
class ItemLootWindow : public GameSprite {
 public:
  explicit ItemLootWindow(const Ref<ItemData>& item, const ItemWindowOptions& options = {});

  ItemTile& itemTile() const { return *tile_; }

 private:
  void showTile(const Ref<ItemData>& item);
  void showDescription(const std::string& description);
  ItemTile* tile_;
};

// Shows an item that has no special window of its own. For shards, adds a button that shows their
// pet.
class RevampedItemLootWindow : public BasicWindow {
 public:
  explicit RevampedItemLootWindow(const Ref<ItemData>& item, const ItemWindowOptions& options = {});

 private:
  void addHeroButton(int petID);
  void viewHero(int petID);
};
