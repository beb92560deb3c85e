/*
 * Reads the consumables from their data file into a catalogue. The constructor turns each bonus
 * type name into its number once, so that the later check for a pet only has to compare integers.
 */
#include "model/item/ConsumableBook.h"

#include <algorithm>

#include "model/assets/AssetURL.h"
#include "model/pet/PetTypeBook.h"

using namespace XMLReader;

ConsumableRef::ConsumableRef(const pugi::xml_node& consumable)
    : ItemRef(ITEM_TYPE_CONSUMABLE, consumable,
              {AssetURL::CONSUMABLE_THUMBNAIL, AssetURL::CONSUMABLE_ICON}),
      bonusTypes_(PetTypeBook::getTypeArray(texts(consumable, "bonusTypes"))),
      stats_(consumable),
      useGold_(integer(consumable, "useGold")) {}

bool ConsumableRef::hasBonusType(int petType) const {
  return std::ranges::count(bonusTypes_, petType) > 0;
}

void ConsumableBook::init() {
  build(elements(XMLBook::needXML("ConsumableBook.xml"), "consumables", "consumable"));
}
