#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"
#include "ui/equipment/EquipmentShowcase.h"
#include "ui/item/StatLines.h"

// Shows the details of a piece of equipment. Dispatches `complete` when the player claims it.
class EquipmentWindow : public GameSprite {
 public:
  EquipmentWindow(const Ref<EquipmentData>& piece, const EquipmentWindowOptions& options);

  EquipmentShowcase& showcase() const { return *showcase_; }
  void update() override;

 private:
  void showWearer();
  void connectButtons();
  void removeButtons();
  void removeBonusesButton();
  void onUpgrade();

  const Ref<EquipmentData> piece_;
  const bool canClaim_;  // the upgrade button claims the piece instead
  const Ref<EquipmentShowcase> showcase_;
  const Ref<StatLines> stats_;
  Ref<StateButton> upgradeBtn_;
};

class RevampedEquipmentWindow : public BasicWindow {
 public:
  explicit RevampedEquipmentWindow(const Ref<EquipmentData>& piece,
                                   const EquipmentWindowOptions& options = {});

  EquipmentWindow& equipmentWindow() const { return static_cast<EquipmentWindow&>(content()); }
};
