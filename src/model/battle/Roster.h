#pragma once

#include <string_view>

#include "model/pet/PetData.h"

class ArenaPlayerInfo;

// Filters and sorts the pets that can join a team. The player's settings store the ids of filters
// and sort orders, so these ids must not change.
struct Roster {
  enum {
    FILTER_ALL,
    FILTER_COMMON,
    FILTER_RARE,
    FILTER_EPIC,
    FILTER_LEGENDARY,
    FILTER_EARTH,
    FILTER_DARK,
    FILTER_ELECTRIC,
    FILTER_WATER,
    FILTER_FIRE,
    FILTER_AIR
  };
  // The rarity or element that each filter selects.
  static constexpr std::string_view FILTER_LINKS[] = {"*",     "1star",   "2star",  "3star",
                                                      "4star", "mundane", "dark",   "mystic",
                                                      "tech",  "anomaly", "martial"};

  enum {
    SORT_LEVEL,
    SORT_RARITY,
    SORT_ATTACK,
    SORT_MAGIC,
    SORT_ARMOR,
    SORT_RESIST,
    SORT_HEALTH,
    SORT_LUCK,
    SORT_NAME,
    SORT_RANK,
    SORT_FUSION,
    SORT_COOLDOWN,  // by power, with resting pets at the end
    SORT_POWERLEVEL
  };

  // Returns FILTER_ALL if there is no filter for this link.
  static int filterFor(std::string_view link);
  // Returns the pets that match the filter, sorted in descending order. Omits pets whose kind is
  // already in the team. Empty slots in `team` are null.
  static PetList offer(PetList pets, const PetList& team, int filter, int sort,
                       const ArenaPlayerInfo* arena = nullptr);
  static bool hasKindOf(const PetList& team, const PetData& pet);
  // Returns the seconds until the pet can fight again, or 0 or less if it can fight now.
  static double secondsOfRest(const PetData& pet, const ArenaPlayerInfo* arena);
};
