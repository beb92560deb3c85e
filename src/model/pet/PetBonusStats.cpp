#include "model/pet/PetBonusStats.h"

#include "runtime/core/Numbers.h"

void PetBonusStats::addBonuses(const PetBonusStats& other, double multiplier) {
  for (int stat = PetStats::STAT_ATTACK; stat < PetStats::STAT_COUNT; ++stat) {
    perc_[stat] += other.perc_[stat] * multiplier;
    gain_[stat] = toInt(double(gain_[stat]) + toInt(other.gain_[stat] * multiplier));
  }
}

void PetBonusStats::loadXML(const pugi::xml_node& element) {
  clear();
  for (const pugi::xml_attribute& attribute : element.attributes()) {
    const std::string_view name = attribute.name();
    const bool perc = name.ends_with("Perc");
    if (!perc && !name.ends_with("Gain")) continue;
    // Unknown stats have the index 0, which is never read.
    const int stat = PetStats::getStatType(name.substr(0, name.size() - 4));
    if (perc)
      perc_[stat] = toReal(attribute.value());
    else
      gain_[stat] = toInt(std::string_view(attribute.value()));
  }
}
