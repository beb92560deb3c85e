#pragma once

#include <string>

#include "model/item/ItemLoot.h"
#include "ui/basicwindow/DrawnWindow.h"

// Shows an item with its name and stars on a coloured shape, centred on its origin.
class ShopTabPanelTile : public GameSprite {
 public:
  // If `showFusion` is true, a pet appears at its current stage of training instead of the final
  // one.
  explicit ShopTabPanelTile(ItemLoot loot, bool showFusion = false);

  const ItemLoot& itemLoot() const { return loot_; }
  const Record<ItemRef>& itemRef() const { return loot_.itemData->itemRef(); }

  // Does nothing when called again.
  void loadAssets();
  void setVisibility(bool visible);

 private:
  void showPet();

  const ItemLoot loot_;
  const bool showFusion_;
  bool loaded_ = false;
};

// Shows a received item, with a button to claim or use it.
class ShopRewardSingleWindow : public DrawnWindow {
 public:
  explicit ShopRewardSingleWindow(const ItemLoot& loot, const std::string& title = "Purchased");

 private:
  void describe(const ItemRef& item);
  void offer(const char* button, bool wanted, std::function<void()> action);
};
