/*
 * Loads the equipment sets and links sets and pieces in both directions. The constructor looks up
 * the pieces, so EquipmentBook::init() must run first. Pieces refer back weakly, so they don't
 * keep their set alive.
 */
#include "model/equipment/EquipmentSetBook.h"

#include "model/assets/AssetURL.h"

using namespace XMLReader;

EquipmentSetRef::EquipmentSetRef(const pugi::xml_node& set)
    : BaseRef(readRef(integer(set, "id"), set,
                      {AssetURL::EQUIPMENT_SET_THUMBNAIL, AssetURL::EQUIPMENT_SET_ICON}, BLANK)) {
  // IDs that aren't in the equipment catalogue are left out without a warning.
  for (const pugi::xml_node& item : elements(set, "items", "item"))
    if (Record<EquipmentRef> piece = EquipmentBook::lookup(integer(item, "id")))
      equipment_.push_back(std::move(piece));
  for (const pugi::xml_node& bonus : elements(set, "bonuses", "bonus"))
    bonuses_.push_back({integer(bonus, "count"), PetBonusStats(bonus)});
}

void EquipmentSetBook::init() {
  const Elements sets =
      elements(XMLBook::needXML("EquipmentSetBook.xml"), "equipmentsets", "equipmentset");
  build(sets);

  // If a piece is in several sets, it belongs to the last one in the file.
  for (const pugi::xml_node& element : sets) {
    const Record<EquipmentSetRef> set = lookup(integer(element, "id"));
    if (!set) continue;
    for (const Record<EquipmentRef>& piece : set->equipment()) piece->set_ = set;
  }
}
