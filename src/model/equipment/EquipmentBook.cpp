/*
 * Loads the equipment catalogue and its subtypes from one XML file. init() builds the subtypes
 * before the items, because each item looks up its subtype while it is constructed. Each item also
 * asks GemBook for the gem subtypes of its slots.
 */
#include "model/equipment/EquipmentBook.h"

#include "model/assets/AssetURL.h"
#include "model/gem/GemBook.h"

using namespace XMLReader;

namespace {

// A row's position is the value of its TYPE_ constant, so the rows must stay in the order of the
// enum. For example, "neck" is row 5, which is TYPE_NECK.
constexpr struct {
  const char *key, *name;
} types[EquipmentRef::typeSize] = {{"weapon", "Weapon"}, {"helm", "Helm"},   {"armor", "Gear"},
                                   {"gloves", "Gloves"}, {"boots", "Boots"}, {"neck", "Collar"},
                                   {"ring", "Accessory"}};

}  // namespace

EquipmentSubtypeRef::EquipmentSubtypeRef(int id, const pugi::xml_node& subtype)
    : LinkedRef(id, subtype,
                {AssetURL::EQUIPMENT_SUBTYPE_THUMBNAIL, AssetURL::EQUIPMENT_SUBTYPE_ICON}) {}

EquipmentRef::EquipmentRef(const pugi::xml_node& item)
    : ItemRef(ITEM_TYPE_EQUIPMENT, item, {AssetURL::EQUIPMENT_THUMBNAIL, AssetURL::EQUIPMENT_ICON}),
      equipmentType_(getType(text(item, "type"))),
      subtype_(EquipmentBook::getSubtype(text(item, "subtype"))),
      slots_(GemBook::getSubtypeList(texts(item, "slots"))),
      minQuality_(integer(item, "minQuality", 1)),
      maxQuality_(integer(item, "maxQuality", 100)),
      stats_(item) {}

// The subtype may be null. Such a piece keeps the color that ItemRef chooses.
Color EquipmentRef::getItemColor() const {
  return subtype_ ? subtype_->colorUint() : ItemRef::getItemColor();
}

int EquipmentRef::getType(std::string_view key) {
  for (int type = 0; type < typeSize; ++type)
    if (sameIgnoringCase(key, types[type].key)) return type;
  return TYPE_WEAPON;
}

std::string EquipmentRef::getTypeName(int equipmentType) {
  // The range check keeps a bad number from reading outside the table.
  return equipmentType >= 0 && equipmentType < typeSize ? types[equipmentType].name : "";
}

void EquipmentBook::init() {
  const pugi::xml_node root = XMLBook::needXML("EquipmentBook.xml");
  subtypes_.buildByPlace(elements(root, "subtypes", "subtype"));
  build(elements(root, "items", "item"));
}
