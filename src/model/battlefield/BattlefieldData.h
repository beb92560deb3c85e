#pragma once

#include "model/item/Inventory.h"

// The player's part in the battlefield that is on.
class BattlefieldData {
 public:
  explicit BattlefieldData(const ServerObject& answer);

  const Inventory& inventory() const { return inventory_; }

 private:
  Inventory inventory_;
};
