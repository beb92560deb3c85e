#pragma once

#include <array>
#include <pugixml.hpp>

#include "model/pet/PetStats.h"

// What raises the six stats of a pet: for each a percentage, written as a fraction, and a flat
// gain.
class PetBonusStats {
 public:
  PetBonusStats() = default;
  PetBonusStats(const pugi::xml_node& element) { loadXML(element); }

  // 0 for a number that is no stat.
  double getStatPerc(int stat) const { return PetStats::isStat(stat) ? perc_[stat] : 0; }
  int getStatGain(int stat) const { return PetStats::isStat(stat) ? gain_[stat] : 0; }

  // Each gain is multiplied and cut toward zero before it is added.
  void addBonuses(const PetBonusStats& other, double multiplier = 1);
  void clear() { *this = {}; }
  // Replaces all twelve values.
  void loadXML(const pugi::xml_node& element);

 private:
  std::array<double, PetStats::STAT_COUNT> perc_{};
  std::array<int, PetStats::STAT_COUNT> gain_{};
};
