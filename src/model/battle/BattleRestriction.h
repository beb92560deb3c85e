#pragma once

#include <pugixml.hpp>
#include <string>
#include <vector>

#include "runtime/core/Object.h"

class ArenaPlayerInfo;
class PetData;

// A rule for the team that enters a battle. The server enforces it; here it only keeps players from
// picking pets that would be refused.
struct BattleRestriction {
  enum {
    TYPE_PET_TYPE_LIMIT,
    TYPE_PET_TYPE_FORCE,
    TYPE_PET_COUNT,
    TYPE_PET_LEVEL,
    TYPE_PET_DUPLICATES,
    TYPE_PET_DEATH,
    TYPE_TEAM_SIZE,
    TYPE_HEALING_RECEIVED,
    TYPE_DAMAGE_RECEIVED,
    TYPE_SKILL_REPEAT,
    TYPE_SKILL_TYPE,
    TYPE_PET_MODIFY,
    TYPE_PET_TYPE_MODIFY,
    TYPE_PET_RARITY_MODIFY,
    TYPE_ACTION_TYPE_MODIFY,
    TYPE_PET_RARITY
  };
  using Pets = std::vector<Ref<PetData>>;

  int type, minAmount, maxAmount;
  std::string value;  // the link of the element or grade that it is about

  // Those of a battle element. Unknown rules are left out with a warning.
  static std::vector<BattleRestriction> parseXML(const pugi::xml_node& battle);
  // Whether the pet may join the team that does not have it yet.
  static bool meetsRestrictionsSingle(const std::vector<BattleRestriction>& restrictions,
                                      const PetData* pet, const Pets& team);
  // Whether every pet of the team has rested since its last arena battle.
  static bool meetsCooldownRestriction(const Pets& team, const ArenaPlayerInfo* arena);
};
