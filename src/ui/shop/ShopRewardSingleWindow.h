#pragma once

#include <string>

#include "model/item/ItemLoot.h"
#include "ui/basicwindow/DrawnWindow.h"

// An item on a shape in its colour, with its name and stars, drawn around its origin.
class ShopTabPanelTile : public GameSprite {
 public:
  // With `showFusion` an owned pet looks as it is trained, else as it will at last.
  explicit ShopTabPanelTile(ItemLoot loot, bool showFusion = false);

  const ItemLoot& itemLoot() const { return loot_; }
  const Record<ItemRef>& itemRef() const { return loot_.itemData->itemRef(); }

  // Only the first call does anything.
  void loadAssets();
  void setVisibility(bool visible);

 private:
  void showPet();

  const ItemLoot loot_;
  const bool showFusion_;
  bool loaded_ = false;
};

// Presents one received item, to claim it or, if it is a boost, to use it.
class ShopRewardSingleWindow : public DrawnWindow {
 public:
  explicit ShopRewardSingleWindow(const ItemLoot& loot, const std::string& title = "Purchased");

 private:
  void describe(const ItemRef& item);
  // Gives a button its action, or takes it away.
  void offer(const char* button, bool wanted, std::function<void()> action);
};
