#pragma once

#include "model/item/ItemRef.h"

class PetRef;

// A pet that fights for a guild on the battlefield. It has the number of the pet.
class BattlefieldUnitRef : public ItemRef {
 public:
  enum { UNIT_TROOP = 1, UNIT_TITAN, UNIT_HERO, UNIT_NONE };

  BattlefieldUnitRef(const PetRef& pet, int unitType, int exp = 0);
  // None for an item whose number is that of no pet.
  static Record<BattlefieldUnitRef> createUnitRefFromItemRef(const ItemRef& item);

  int unitType() const { return unitType_; }
  int exp() const { return exp_; }  // with which it fights

  // The type that a data file means; 0 for another word.
  static int getType(std::string_view word);
  // As players read it; empty for none.
  static std::string getUnitName(int unitType);

 private:
  int unitType_, exp_;
};

class BattlefieldUnitBook : public Catalogue<BattlefieldUnitRef, RecordList<BattlefieldUnitRef>> {
 public:
  static void init();
  // Every pet that is not listed is a hero.
  static int getUnitType(int petId);
  static bool isBattlefieldUnit(int petId) {
    return getUnitType(petId) != BattlefieldUnitRef::UNIT_HERO;
  }
};
