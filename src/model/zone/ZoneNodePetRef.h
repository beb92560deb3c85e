#pragma once

#include "model/book/BaseBook.h"

class PetRef;

// An enemy in a battle.
struct ZoneNodePetRef {
  Record<PetRef> petRef;    // never null
  int wave = 1;             // wave in which the enemy fights
  std::vector<int> skills;  // skill ids
  bool isBoss = false;

  // Reads the enemies in a "pets" element in document order. Skips pets that aren't in the
  // catalogue.
  static std::vector<ZoneNodePetRef> petPoolFromXML(const pugi::xml_node& pets);
  // Returns the number of waves, which is at least 1.
  static int getMaxWave(const std::vector<ZoneNodePetRef>& pool);
};
