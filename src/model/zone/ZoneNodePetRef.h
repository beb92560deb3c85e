#pragma once

#include "model/book/BaseBook.h"

class PetRef;

// One enemy of a battle.
struct ZoneNodePetRef {
  Record<PetRef> petRef;    // never none
  int wave = 1;             // in which it fights
  std::vector<int> skills;  // the numbers of the pet's skills that it uses
  bool isBoss = false;

  // The enemies of a "pets" element in document order. Pets that the catalogue lacks are left out.
  static std::vector<ZoneNodePetRef> petPoolFromXML(const pugi::xml_node& pets);
  // At least 1.
  static int getMaxWave(const std::vector<ZoneNodePetRef>& pool);
};
