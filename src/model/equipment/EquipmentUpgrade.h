#pragma once

#include "model/equipment/EquipmentData.h"

// The result of sacrificing equipment to improve another piece.
struct EquipmentUpgrade {
  EquipmentUpgrade(const EquipmentData& target, const EquipmentList& sacrifices);

  // True if the piece belongs to the player and isn't at its maximum quality.
  static bool isPossible(const EquipmentData& piece);

  Ref<EquipmentData> result;  // copy of the target with the new quality
  int cost;                   // gold for all sacrifices, even if they exceed the maximum quality
};
