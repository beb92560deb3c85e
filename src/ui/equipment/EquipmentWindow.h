#pragma once

#include "model/equipment/EquipmentData.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/equipment/EquipmentShowcase.h"
#include "ui/item/StatLines.h"

// Shows the details of a piece of equipment. With `shopOverride`, a Claim button replaces the
// upgrade button and dispatches `complete`. With `forceLoot`, there are no buttons.
class EquipmentWindow : public GameSprite {
 public:
  EquipmentWindow(const Ref<EquipmentData>& piece, bool shopOverride, bool forceLoot);

  EquipmentShowcase& showcase() const { return *showcase_; }
  void update() override;

 private:
  void showWearer();
  void placeButtons(bool bonuses, bool upgrade);
  void onUpgrade();

  const Ref<EquipmentData> piece_;
  const bool shopOverride_;
  const Ref<EquipmentShowcase> showcase_;
  const Ref<StatLines> stats_;
  Ref<StateButton> upgradeBtn_;
};

class RevampedEquipmentWindow : public BasicWindow {
 public:
  explicit RevampedEquipmentWindow(const Ref<EquipmentData>& piece, bool shopOverride = false,
                                   bool forceLoot = false);

  EquipmentWindow& equipmentWindow() const { return static_cast<EquipmentWindow&>(content()); }
};
