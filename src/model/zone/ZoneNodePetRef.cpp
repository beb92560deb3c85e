/*
 * Turns the "pet" elements of a battle into a list of enemies and finds the highest wave among
 * them.
 */
#include "model/zone/ZoneNodePetRef.h"

#include <algorithm>

#include "model/pet/PetBook.h"

using namespace XMLReader;

std::vector<ZoneNodePetRef> ZoneNodePetRef::petPoolFromXML(const pugi::xml_node& pets) {
  std::vector<ZoneNodePetRef> pool;
  for (const pugi::xml_node& pet : elements(pets, "pet")) {
    const int id = integer(pet, "id");
    const Record<PetRef> record = PetBook::lookup(id);
    if (!record) {
      warnStaff("An enemy that isn't a pet was left out: " + std::to_string(id));
      continue;
    }
    // Without "skillSlots", `skills` holds a single 0 instead of being empty.
    pool.push_back({.petRef = record,
                    .wave = integer(pet, "wave", 1),
                    .skills = integers(pet, "skillSlots"),
                    .isBoss = flag(pet, "isBoss")});
  }
  return pool;
}

int ZoneNodePetRef::getMaxWave(const std::vector<ZoneNodePetRef>& pool) {
  // Starting at 1 covers an empty pool. Waves 1 and 3 give 3, even if no enemy fights in wave 2.
  int highest = 1;
  for (const ZoneNodePetRef& pet : pool) highest = std::max(highest, pet.wave);
  return highest;
}
