#pragma once

#include "model/item/ItemRef.h"

class PetRef;

// A pet that fights for a guild on the battlefield. Its id is the id of the pet.
class BattlefieldUnitRef : public ItemRef {
 public:
  enum { UNIT_TROOP = 1, UNIT_TITAN, UNIT_HERO, UNIT_NONE };

  BattlefieldUnitRef(const PetRef& pet, int unitType, int exp = 0);
  // Returns null if the item's id isn't the id of a pet.
  static Record<BattlefieldUnitRef> createUnitRefFromItemRef(const ItemRef& item);

  int unitType() const { return unitType_; }
  int exp() const { return exp_; }  // experience, which determines the unit's level

  // Returns the type for a word in a data file, or 0 if the word is unknown.
  static int getType(std::string_view word);
  // Returns the name that players see, or an empty string for UNIT_NONE.
  static std::string getUnitName(int unitType);

 private:
  int unitType_, exp_;
};

class BattlefieldUnitBook : public Catalogue<BattlefieldUnitRef, RecordList<BattlefieldUnitRef>> {
 public:
  static void init();
  // Returns UNIT_HERO for pets that aren't in the list.
  static int getUnitType(int petId);
  static bool isBattlefieldUnit(int petId) {
    return getUnitType(petId) != BattlefieldUnitRef::UNIT_HERO;
  }
};
