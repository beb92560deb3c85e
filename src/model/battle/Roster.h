#pragma once

#include <string_view>

#include "model/pet/PetData.h"

class ArenaPlayerInfo;

// Which pets are offered for a team, and in which order. The codes are kept in the settings.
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
  // The grade or element that each keeps.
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
    SORT_COOLDOWN,  // by power, those first that need no rest
    SORT_POWERLEVEL
  };

  // That of all pets for a link that has none.
  static int filterFor(std::string_view link);
  // The pets that pass the filter and are of no kind that the team has, the highest first. The team
  // may have empty places.
  static PetList offer(PetList pets, const PetList& team, int filter, int sort,
                       const ArenaPlayerInfo* arena = nullptr);
  static bool hasKindOf(const PetList& team, const PetData& pet);
  // 0 or less for a pet that is ready.
  static double secondsOfRest(const PetData& pet, const ArenaPlayerInfo* arena);
};
