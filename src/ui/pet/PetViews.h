#pragma once

#include <array>

#include "model/pet/PetStats.h"
#include "runtime/core/Object.h"

class DisplayObject;
class PetData;
class PetRef;
class RevampedGuildRaidHealthBar;

// What several of the screens about a pet show.

// The stats that players see, and how the names of their fields begin.
struct ShownStat {
  int stat;
  const char* field;
};
inline constexpr std::array<ShownStat, 4> SHOWN_STATS{{{PetStats::STAT_ATTACK, "attack"},
                                                       {PetStats::STAT_HEALTH, "health"},
                                                       {PetStats::STAT_ARMOR, "defense"},
                                                       {PetStats::STAT_LUCK, "luck"}}};

// These fill a placeholder.
void showStarRow(DisplayObject& placeholder, const PetRef& pet, int fusion);
void showShardPicture(DisplayObject& placeholder, const PetRef& pet);
RevampedGuildRaidHealthBar& showShardBar(DisplayObject& placeholder, int held, int needed);
// The pet's skills side by side; a click tells what one does. A preview shows them all as learnt;
// a profile as many as a pet has slots, with a lock on those that it has yet to learn.
enum class SkillRow { profile, preview };
void showSkillRow(DisplayObject& placeholder, const Ref<PetData>& pet, SkillRow kind);
