#pragma once

#include <array>

#include "model/pet/PetStats.h"
#include "runtime/core/Object.h"

class DisplayObject;
class PetData;
class PetRef;
class RevampedGuildRaidHealthBar;

// Helpers for the windows that show pets.

// A stat that is shown to players, and the prefix of its text fields.
struct ShownStat {
  int stat;
  const char* field;
};
inline constexpr std::array<ShownStat, 4> SHOWN_STATS{{{PetStats::STAT_ATTACK, "attack"},
                                                       {PetStats::STAT_HEALTH, "health"},
                                                       {PetStats::STAT_ARMOR, "defense"},
                                                       {PetStats::STAT_LUCK, "luck"}}};

// The following functions fill a placeholder.
void showStarRow(DisplayObject& placeholder, const PetRef& pet, int fusion);
void showShardPicture(DisplayObject& placeholder, const PetRef& pet);
RevampedGuildRaidHealthBar& showShardBar(DisplayObject& placeholder, int held, int needed);
// Shows the pet's skills in a row. A click on a skill shows its description. A preview shows all
// skills as learnt. A profile shows one skill for each slot, with a lock if the pet hasn't learnt
// it yet.
enum class SkillRow { profile, preview };
void showSkillRow(DisplayObject& placeholder, const Ref<PetData>& pet, SkillRow kind);
