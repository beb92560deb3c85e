#pragma once

#include "runtime/core/Name.h"

// Events that a PetData dispatches when it changes.
struct PetEvent {
  static constexpr Name SKILL_SLOTS_CHANGE{"SKILL_SLOTS_CHANGE"}, STATS_CHANGE{"STATS_CHANGE"},
      EXP_CHANGE{"EXP_CHANGE"}, RANK_CHANGE{"RANK_CHANGE"}, FUSION_CHANGE{"FUSION_CHANGE"},
      SKIN_CHANGE{"SKIN_CHANGE"}, LEVEL_CHANGE{"LEVEL_CHANGE"},
      EQUIPMENT_CHANGE{"EQUIPMENT_CHANGE"}, NAME_CHANGE{"NAME_CHANGE"};
  // Training and fusion share one event.
  static constexpr Name TRAINING_CHANGE = FUSION_CHANGE;
};
