/*
 * Works out the quality and the price of an upgrade on a copy, so the target itself stays
 * unchanged.
 */
#include "model/equipment/EquipmentUpgrade.h"

#include <algorithm>

#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"

EquipmentUpgrade::EquipmentUpgrade(const EquipmentData& target, const EquipmentList& sacrifices)
    : result(target.copy()) {
  double increase = 0;
  // The list must not contain null entries here.
  for (const Ref<EquipmentData>& piece : sacrifices) increase += piece->getUpgradeValue(target);

  const int quality = toInt(target.quality() + increase);
  // For example, 90 + 25 with a maximum of 100 gives 100.
  result->setQuality(std::min(quality, target.equipmentRef()->maxQuality()));
  cost = toInt(increase * VariableBook::upgradeCost());
}

bool EquipmentUpgrade::isPossible(const EquipmentData& piece) {
  return piece.uid() > 0 && piece.quality() < piece.equipmentRef()->maxQuality();
}
