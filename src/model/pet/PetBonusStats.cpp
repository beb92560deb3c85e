#include "model/pet/PetBonusStats.h"

#include "model/xml/XMLReader.h"
#include "runtime/core/Numbers.h"

void PetBonusStats::addBonuses(const PetBonusStats& other, double multiplier) {
  for (int stat = PetStats::STAT_ATTACK; stat < PetStats::STAT_COUNT; ++stat) {
    perc_[stat] += other.perc_[stat] * multiplier;
    gain_[stat] = toInt(double(gain_[stat]) + toInt(other.gain_[stat] * multiplier));
  }
}

void PetBonusStats::loadXML(const pugi::xml_node& element) {
  for (int stat = PetStats::STAT_ATTACK; stat < PetStats::STAT_COUNT; ++stat) {
    const std::string key = PetStats::key(stat);
    perc_[stat] = XMLReader::real(element, (key + "Perc").c_str());
    gain_[stat] = XMLReader::integer(element, (key + "Gain").c_str());
  }
}
