#pragma once

#include <string_view>

// Whom something in a battle is meant for, seen from the pet that acts.
struct BattleTarget {
  enum {
    TYPE_NONE,
    TYPE_ALL,
    TYPE_SELF,
    TYPE_SELF_TEAM,
    TYPE_SELF_TEAM_OTHERS,
    TYPE_ENEMY_TEAM,
    TYPE_SELECT,
    TYPE_SELECT_TEAM,
    TYPE_SELECT_TEAM_OTHERS
  };

  // The number that a data file means, in any letter case; 0 for an unknown word.
  static int getType(std::string_view word);
  static std::string_view getTypeString(int type);  // "?" for an unknown number
};
