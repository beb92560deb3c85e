#include "model/zone/ZoneNodePetRef.h"

#include <algorithm>

#include "model/pet/PetBook.h"

using namespace XMLReader;

std::vector<ZoneNodePetRef> ZoneNodePetRef::petPoolFromXML(const pugi::xml_node& pets) {
  std::vector<ZoneNodePetRef> pool;
  for (const pugi::xml_node& pet : elements(pets, "pet")) {
    const int id = integer(pet, "id");
    if (Record<PetRef> record = PetBook::lookup(id))
      pool.push_back({std::move(record), integer(pet, "wave", 1), integers(pet, "skillSlots"),
                      flag(pet, "isBoss")});
    else
      warnStaff("An enemy that isn't a pet was left out: " + std::to_string(id));
  }
  return pool;
}

int ZoneNodePetRef::getMaxWave(const std::vector<ZoneNodePetRef>& pool) {
  int highest = 1;
  for (const ZoneNodePetRef& pet : pool) highest = std::max(highest, pet.wave);
  return highest;
}
