#pragma once

#include "model/equipment/EquipmentData.h"

// What giving up some pieces for another one does, and what that costs.
struct EquipmentUpgrade {
  EquipmentUpgrade(const EquipmentData& target, const EquipmentList& sacrifices);

  // Whether a piece is the player's own and can still get better.
  static bool isPossible(const EquipmentData& piece);

  Ref<EquipmentData> result;  // a copy of the target, with no more than its highest quality
  int cost;                   // in gold; points beyond that quality are paid for too
};
