/*
 * Reads each stat's base value and gain from XML, and translates between stat numbers, the keys in
 * the data files and the displayed names. All of this rests on one table whose rows are in the
 * order of the enum in the header, so a new stat needs the same position in both.
 */
#include "model/pet/PetStats.h"

#include "model/xml/XMLReader.h"
#include "runtime/core/Text.h"

namespace {

constexpr struct {
  const char* key;   // in the data files
  const char* name;  // shown to players
} stats[PetStats::STAT_COUNT] = {{"", ""},
                                 {"attack", "Attack"},
                                 {"magic", "Magic"},
                                 {"armor", "Defense"},
                                 {"resist", "Resist"},
                                 {"health", "Health"},
                                 {"luck", "Skill"}};

}  // namespace

PetStats::PetStats(const pugi::xml_node& element) {
  for (int stat = STAT_ATTACK; stat < STAT_COUNT; ++stat) {
    // For the key "attack", this reads attackBase and attackGain.
    const std::string name = key(stat);
    base_[stat] = XMLReader::integer(element, (name + "Base").c_str());
    gain_[stat] = XMLReader::integer(element, (name + "Gain").c_str());
  }
}

const char* PetStats::key(int stat) { return isStat(stat) ? stats[stat].key : ""; }

int PetStats::getStatType(std::string_view key) {
  for (int stat = STAT_ATTACK; stat < STAT_COUNT; ++stat)
    if (sameIgnoringCase(key, stats[stat].key)) return stat;
  return STAT_NONE;
}

std::string PetStats::getStatName(int stat) { return isStat(stat) ? stats[stat].name : ""; }
