/*
 * Turns pets into battlefield units. init() matches the entries of the XML file with PetBook by
 * id, so PetBook has to be built first. Id, name and pictures come from the pet, type and
 * experience from the file. createUnitRefFromItemRef() also accepts pets that aren't in the file
 * and treats them as heroes.
 */
#include "model/battlefield/BattlefieldUnitBook.h"

#include "model/pet/PetBook.h"
#include "model/rarity/RarityBook.h"

using namespace XMLReader;

namespace {

constexpr int UNIT_RARITY = 1;  // id of the rarity of all units

// Indexed by unit type.
constexpr struct {
  // The rows must follow the enum in BattlefieldUnitRef. It starts at 1, so row 0 is a filler.
  std::string_view key, name;
} types[] = {{"", ""}, {"troop", "Troop"}, {"titan", "Titan"}, {"hero", "Hero"}, {"none", ""}};

BaseRef describe(const PetRef& pet, int unitType) {
  const std::string description =
      "Battlefield Unit " + pet.name() +
      ": Ready to fight for you against your Guild's enemies! Use this " +
      BattlefieldUnitRef::getUnitName(unitType) + " in the active Battlefield Event!";
  return BaseRef(pet.id(), pet.name(), description, pet.thumbnail(), pet.icon(), pet.loadLocal());
}

}  // namespace

BattlefieldUnitRef::BattlefieldUnitRef(const PetRef& pet, int unitType, int exp)
    : ItemRef(ITEM_TYPE_BATTLEFIELD_UNIT, describe(pet, unitType),
              RarityBook::lookupByID(UNIT_RARITY)),
      unitType_(unitType),
      exp_(exp) {}

Record<BattlefieldUnitRef> BattlefieldUnitRef::createUnitRefFromItemRef(const ItemRef& item) {
  const Record<PetRef> pet = PetBook::lookup(item.id());
  if (!pet) return nullptr;
  // Only the type is looked up, so the new unit has an experience of 0.
  return std::make_shared<const BattlefieldUnitRef>(*pet,
                                                    BattlefieldUnitBook::getUnitType(item.id()));
}

int BattlefieldUnitRef::getType(std::string_view word) {
  // The comparison is exact: "titan" matches row 2 and gives UNIT_TITAN, but "Titan" gives 0.
  for (int type = UNIT_TROOP; type <= UNIT_NONE; ++type)
    if (types[type].key == word) return type;
  return 0;
}

std::string BattlefieldUnitRef::getUnitName(int unitType) {
  // The check keeps the index inside the table. The 0 that getType() returns for an unknown word
  // gives an empty name.
  return unitType >= UNIT_TROOP && unitType <= UNIT_NONE ? std::string(types[unitType].name) : "";
}

void BattlefieldUnitBook::init() {
  // add() appends, so without this a second init() would leave the old units in front, where
  // lookup() finds them first.
  records_.clear();
  const pugi::xml_node book = XMLBook::getXML("BattlefieldUnitBook.xml");
  for (const pugi::xml_node& unit : elements(book, "units", "unit")) {
    const int id = integer(unit, "id");
    if (const Record<PetRef> pet = PetBook::lookup(id))
      records_.add(std::make_shared<const BattlefieldUnitRef>(
          *pet, BattlefieldUnitRef::getType(text(unit, "type")), integer(unit, "exp")));
    else
      ItemRef::warnMissing(id, ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT);
  }
}

int BattlefieldUnitBook::getUnitType(int petId) {
  const Record<BattlefieldUnitRef> unit = lookup(petId);
  // isBattlefieldUnit() relies on this fallback, so a pet listed as a hero is treated like one
  // that isn't listed.
  return unit ? unit->unitType() : BattlefieldUnitRef::UNIT_HERO;
}
