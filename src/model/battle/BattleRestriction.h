#pragma once

#include <pugixml.hpp>
#include <string>
#include <vector>

#include "runtime/core/Object.h"

class ArenaPlayerInfo;
class PetData;

// A rule for the player's team in a battle. The server enforces these rules as well.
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
  std::string value;  // link of an element or a rarity

  // Reads the restrictions of a battle. Skips unknown restrictions and warns staff about them.
  static std::vector<BattleRestriction> parseXML(const pugi::xml_node& battle);
  // Returns true if the pet can join the team. `team` must not contain the pet yet.
  static bool meetsRestrictionsSingle(const std::vector<BattleRestriction>& restrictions,
                                      const PetData* pet, const Pets& team);
  // Returns true if no pet in the team is still resting after an arena battle.
  static bool meetsCooldownRestriction(const Pets& team, const ArenaPlayerInfo* arena);
};
