#pragma once

#include "es/EsConstants.h"

namespace EsConstants {

// The keys of a pet's own bonuses, indexed by stat. There is no stat 0.
inline constexpr std::string_view PET_BONUS_KEYS[] = {"",
                                                      PET_ATTACK_BONUS,
                                                      PET_MAGIC_BONUS,
                                                      PET_ARMOR_BONUS,
                                                      PET_RESIST_BONUS,
                                                      PET_HEALTH_BONUS,
                                                      PET_LUCK_BONUS};

}  // namespace EsConstants
