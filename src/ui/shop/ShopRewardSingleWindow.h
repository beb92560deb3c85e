#pragma once

#include <string>

#include "model/item/ItemLoot.h"
#include "ui/basicwindow/DrawnWindow.h"

class PetRef;

// Shows an item with its name and stars on a coloured shape, centred on its origin.
class ShopTabPanelTile : public GameSprite {
 public:
  // The stage of training at which a pet appears.
  enum Stage { FINAL_STAGE, CURRENT_STAGE };

  explicit ShopTabPanelTile(ItemLoot loot, Stage stage = FINAL_STAGE);

  const ItemLoot& itemLoot() const { return loot_; }
  const Record<ItemRef>& itemRef() const { return loot_.itemData->itemRef(); }

  // Does nothing when called again.
  void loadAssets();

 private:
  void showType();
  void showPet(const Record<PetRef>& pet);

  const ItemLoot loot_;
  const Stage stage_;
  bool loaded_ = false;
};

// Shows a received item, with a button to claim or use it.
class ShopRewardSingleWindow : public DrawnWindow {
 public:
  explicit ShopRewardSingleWindow(const ItemLoot& loot, const std::string& title = "Purchased");

 private:
  void showTile(const ItemLoot& loot);
  void describe(const ItemRef& item);
  void offerToClaimOrUse(const Record<ItemRef>& item);
  void offerToShare(const ItemData& pet);
  void offer(const char* button, std::function<void()> action);
};
