#pragma once

#include <optional>

#include "model/pet/PetData.h"
#include "ui/basicwindow/BasicWindow.h"

class EquipmentShowcase;
class ItemBrowser;
class ItemTile;
class RevampedDialogWindow;
class StatLines;

// Lets the player choose a piece of equipment for a pet. Dispatches `select` to equip
// selectedData(), `clear` to remove the current piece, and `change` when the selection changes.
class EquipmentSelectWindow : public GameSprite {
 public:
  // The allowed subtypes of equipment, or nullopt to allow all.
  using Subtypes = std::optional<std::vector<Record<EquipmentSubtypeRef>>>;

  EquipmentSelectWindow(int slot, Subtypes subtypes, const Ref<PetData>& pet);

  int slot() const { return slot_; }
  const Ref<EquipmentData>& selectedData() const { return selected_; }  // may be null
  void setSelection(const Ref<EquipmentData>& piece);

  void update() override;

 private:
  ItemList pieces() const;
  void createBrowser();
  void markTile(ItemTile& tile) const;
  void updateButtons();
  void onPieceChange();
  void onUpgrade();
  void onBonuses();
  void askToBind();
  void askToReplace();
  void offerToRemove(RevampedDialogWindow& question);
  void askToRemove();

  const int slot_;
  const Subtypes subtypes_;
  const Ref<PetData> pet_;
  const Ref<EquipmentData> worn_;
  Ref<EquipmentData> selected_;
  EquipmentShowcase* showcase_;
  StatLines* stats_;
  ItemBrowser* browser_;
};

// Forwards the `select` and `clear` events of its content, and then closes.
class RevampedEquipmentSelectWindow : public BasicWindow {
 public:
  explicit RevampedEquipmentSelectWindow(const Ref<EquipmentSelectWindow>& view);

  EquipmentSelectWindow& equipmentSelectWindow() const { return *view_; }

 private:
  void showTitle();

  const Ref<EquipmentSelectWindow> view_;
};
