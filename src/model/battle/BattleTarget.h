#pragma once

#include <string_view>

// The possible targets of skills and effects, relative to the pet that is acting.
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

  // Returns the type with this name in the data files, ignoring case, or 0 if it is unknown.
  static int getType(std::string_view word);
  static std::string_view getTypeString(int type);  // "?" for an unknown type
};
