#pragma once

#include <array>
#include <pugixml.hpp>
#include <string>
#include <string_view>

// The six stats of a pet, each with its value at level 1 and its gain per level. The arrays are
// indexed by stat, and index 0 is unused.
class PetStats {
 public:
  enum {
    STAT_NONE,
    STAT_ATTACK,
    STAT_MAGIC,
    STAT_ARMOR,
    STAT_RESIST,
    STAT_HEALTH,
    STAT_LUCK,
    STAT_COUNT
  };

  PetStats() = default;
  explicit PetStats(const pugi::xml_node& element);

  // These functions return 0 if `stat` is not a valid stat.
  int getStatBase(int stat) const { return isStat(stat) ? base_[stat] : 0; }
  int getStatGain(int stat) const { return isStat(stat) ? gain_[stat] : 0; }

  static bool isStat(int stat) { return stat > STAT_NONE && stat < STAT_COUNT; }
  static const char* key(int stat);  // name in the data files
  static int getStatType(std::string_view key);
  static std::string getStatName(int stat);
  static int size() { return STAT_COUNT; }

 private:
  std::array<int, STAT_COUNT> base_{}, gain_{};
};
