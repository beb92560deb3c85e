#include "model/pet/PetBonusStats.h"

#include "runtime/core/Numbers.h"

void PetBonusStats::addBonuses(const PetBonusStats& other, double multiplier) {
  for (int stat = PetStats::STAT_ATTACK; stat < PetStats::STAT_COUNT; ++stat) {
    perc_[stat] += other.perc_[stat] * multiplier;

    // Add the gains as doubles, because the sum of two integers could overflow.
    const double added = toInt(other.gain_[stat] * multiplier);
    gain_[stat] = toInt(gain_[stat] + added);
  }
}

void PetBonusStats::loadXML(const pugi::xml_node& element) {
  clear();

  // Each bonus is an attribute named after its stat, such as "attackPerc" or "attackGain".
  constexpr int suffixLength = 4;  // of both endings
  for (const pugi::xml_attribute& attribute : element.attributes()) {
    const std::string_view name = attribute.name();
    const bool isPercentage = name.ends_with("Perc"), isGain = name.ends_with("Gain");
    if (!isPercentage && !isGain) continue;

    // Unknown stats have the index 0, which is never read.
    const int stat = PetStats::getStatType(name.substr(0, name.size() - suffixLength));
    if (isPercentage)
      perc_[stat] = toReal(attribute.value());
    else
      gain_[stat] = toInt(std::string_view(attribute.value()));
  }
}
