/*
 * Sends the two requests that change a piece of equipment: one sets a gem slot, the other upgrades
 * quality.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class EquipmentData;
class GemRef;

class EquipmentDALC : public DALC<EquipmentDALC, ServerPlugin::EQUIPMENT_DALC> {
 public:
  static constexpr Action SET_GEM_SLOT{1, "SET_GEM_SLOT"}, UPGRADE_QUALITY{2, "UPGRADE_QUALITY"};
  static inline DataAccess access{CLASS_ID};

  // Empties the slot if the gem is null.
  static constexpr Sender<int, EquipmentData, const GemRef*> doSetGemSlot{
      SET_GEM_SLOT, EsConstants::EQUIPMENT_GEM_SLOT, EsConstants::EQUIPMENT_UID,
      EsConstants::EQUIPMENT_GEM_ID};
  // The first argument is the piece to upgrade, sent by its uid; the list holds further uids and
  // has its own key.
  static constexpr Sender<EquipmentData, std::vector<int>> doUpgradeQuality{
      UPGRADE_QUALITY, EsConstants::EQUIPMENT_UID, EsConstants::EQUIPMENT_UIDS};
};

using EquipmentDALCEvent = EquipmentDALC;
