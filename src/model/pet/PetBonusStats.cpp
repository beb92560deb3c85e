#include "model/pet/PetBonusStats.h"

#include "runtime/core/Numbers.h"

void PetBonusStats::addBonuses(const PetBonusStats& other, double multiplier) {
  for (int stat = PetStats::STAT_ATTACK; stat < PetStats::STAT_COUNT; ++stat) {
    perc_[stat] += other.perc_[stat] * multiplier;
    gain_[stat] = toInt(double(gain_[stat]) + toInt(other.gain_[stat] * multiplier));
  }
}

// Thousands of elements hold these values, and few of them more than one or two.
void PetBonusStats::loadXML(const pugi::xml_node& element) {
  clear();
  for (const pugi::xml_attribute& attribute : element.attributes()) {
    const std::string_view name = attribute.name();
    const bool perc = name.ends_with("Perc");
    if (!perc && !name.ends_with("Gain")) continue;
    // What is no stat goes to its unused place.
    const int stat = PetStats::getStatType(name.substr(0, name.size() - 4));
    if (perc)
      perc_[stat] = toReal(attribute.value());
    else
      gain_[stat] = toInt(std::string_view(attribute.value()));
  }
}
