#pragma once

#include <optional>

#include "model/pet/PetData.h"
#include "ui/basicwindow/BasicWindow.h"

class EquipmentShowcase;
class ItemBrowser;
class StatLines;

// Lets the player choose what a pet wears in a slot, and changes nothing itself. It raises `select`
// once the player has confirmed selectedData(), `clear` once that the worn piece is to come off,
// and `change` for each selection.
class EquipmentSelectWindow : public GameSprite {
 public:
  // With a list, pieces of other subtypes are left out.
  using Subtypes = std::optional<std::vector<Record<EquipmentSubtypeRef>>>;

  EquipmentSelectWindow(int slot, Subtypes subtypes, const Ref<PetData>& pet);

  int slot() const { return slot_; }
  const Ref<EquipmentData>& selectedData() const { return selected_; }  // may be none
  void setSelection(const Ref<EquipmentData>& piece);

  void update() override;

 private:
  ItemList pieces() const;
  void createBrowser();
  void onPieceChange();
  void onUpgrade();
  void onBonuses();
  void askToBind();
  void askToReplace();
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

// Raises the view's `select` and `clear` as its own, and closes.
class RevampedEquipmentSelectWindow : public BasicWindow {
 public:
  explicit RevampedEquipmentSelectWindow(const Ref<EquipmentSelectWindow>& view);

  EquipmentSelectWindow& equipmentSelectWindow() const { return *view_; }

 private:
  void showTitle();

  const Ref<EquipmentSelectWindow> view_;
};
