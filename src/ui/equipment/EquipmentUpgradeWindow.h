/*
 * Declares the view in which the player picks spare equipment to improve one piece, and the dialog
 * around it. The view doesn't close anything itself: it dispatches an event, and the dialog closes
 * in response.
 */
#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/basicwindow/BasicWindow.h"

class DALCEvent;
class EquipmentShowcase;
class GoldCost;
class ItemBrowser;
class ItemTile;
class RowList;
class StatLines;

// Upgrades a piece of equipment by consuming others. Dispatches `complete` after the upgrade.
class EquipmentUpgradeWindow : public GameSprite {
 public:
  explicit EquipmentUpgradeWindow(const Ref<EquipmentData>& target);

  void update() override;

 private:
  void createBrowser();
  void markTile(ItemTile& tile) const;
  ItemList sparePieces() const;
  bool isChosen(const ItemData* piece) const;
  void toggle(const Ref<EquipmentData>& piece);
  void choose(const Ref<EquipmentData>& piece);
  void takeBack(const Ref<EquipmentData>& piece);
  void showStrip();
  void onUpgrade();
  void send();
  void onUpgraded(DALCEvent& reply);

  // Stays the same while the window is open. It is also the piece that sparePieces() leaves out.
  const Ref<EquipmentData> target_;
  EquipmentList chosen_;  // pieces to consume, in the order of selection
  // These views are created in the constructor inside this sprite's placeholders, and the pointers
  // hold no reference of their own.
  EquipmentShowcase* showcase_;
  StatLines* stats_;
  GoldCost* cost_;
  RowList* strip_;
  ItemBrowser* browser_;
};

class RevampedEquipmentUpgradeWindow : public BasicWindow {
 public:
  explicit RevampedEquipmentUpgradeWindow(const Ref<EquipmentData>& target);
};
