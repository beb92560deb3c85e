/*
 * Loads gems and their subtypes from GemBook.xml and works out a gem's stats and colour. A gem has
 * general stats and may have special ones for certain types of equipment, and its colour comes
 * from its subtypes.
 */
#include "model/gem/GemBook.h"

#include <algorithm>

#include "model/assets/AssetURL.h"
#include "model/equipment/EquipmentBook.h"

using namespace XMLReader;

namespace {

// Returns the average of two colours, rounding each channel down.
Color mix(Color a, Color b) {
  Color mixed = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    const Color channelOfA = (a >> shift) & 0xFF;
    const Color channelOfB = (b >> shift) & 0xFF;
    // Each channel is averaged by itself, so no carry can spill into the next one. For example,
    // 0xFF and 0x00 give 127.
    const Color average = (channelOfA + channelOfB) / 2;
    mixed |= average << shift;
  }
  return mixed;
}

}  // namespace

GemSubtypeRef::GemSubtypeRef(int id, const pugi::xml_node& subtype)
    : LinkedRef(id, subtype, {AssetURL::GEM_SUBTYPE_THUMBNAIL, AssetURL::GEM_SUBTYPE_ICON}) {}

GemRef::GemRef(const pugi::xml_node& item)
    : ItemRef(ITEM_TYPE_GEM, item, {AssetURL::GEM_THUMBNAIL, AssetURL::GEM_ICON}),
      stats_(item),
      subtypes_(GemBook::getSubtypeList(texts(item, "subtypes"))) {
  for (const pugi::xml_node& equipment : item.children("equipment")) {
    GemEquipTypesRef& entry = equipTypes_.emplace_back();
    for (const std::string& key : texts(equipment, "types"))
      entry.types.push_back(EquipmentRef::getType(key));
    entry.stats.loadXML(equipment);
  }
}

const PetBonusStats& GemRef::getStatsForEquipType(int equipmentType) const {
  // If several entries list the type, the first one wins. A type without an entry gets the general
  // stats.
  for (const GemEquipTypesRef& entry : equipTypes_)
    if (std::ranges::count(entry.types, equipmentType)) return entry.stats;
  return stats_;
}

Color GemRef::getItemColor() const {
  switch (subtypes_.size()) {
    case 1:
      return subtypes_[0]->colorUint();
    case 2:
      return mix(subtypes_[0]->colorUint(), subtypes_[1]->colorUint());
    default:
      return ItemRef::getItemColor();  // white
  }
}

void GemBook::init() {
  const pugi::xml_node root = XMLBook::needXML("GemBook.xml");
  // Subtypes must be loaded before the items, because the constructor of GemRef looks them up.
  subtypes_.buildByPlace(elements(root, "subtypes", "subtype"));
  build(elements(root, "items", "item"));
}
