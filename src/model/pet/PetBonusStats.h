#pragma once

#include <array>
#include <pugixml.hpp>

#include "model/pet/PetStats.h"

// Bonuses to the six stats of a pet. Each stat has a percentage, stored as a fraction, and a flat
// gain.
class PetBonusStats {
 public:
  PetBonusStats() = default;
  PetBonusStats(const pugi::xml_node& element) { loadXML(element); }

  // These functions return 0 if `stat` is not a valid stat.
  double getStatPerc(int stat) const { return PetStats::isStat(stat) ? perc_[stat] : 0; }
  int getStatGain(int stat) const { return PetStats::isStat(stat) ? gain_[stat] : 0; }

  // Multiplied gains are rounded towards zero before they are added.
  void addBonuses(const PetBonusStats& other, double multiplier = 1);
  void clear() { *this = {}; }
  // Replaces all existing values.
  void loadXML(const pugi::xml_node& element);

 private:
  std::array<double, PetStats::STAT_COUNT> perc_{};
  std::array<int, PetStats::STAT_COUNT> gain_{};
};
