/*
 * Turns static data and server replies into item objects, and writes them back for requests. Both
 * readers look the item up in the catalogues and return null if it is unknown, and the XML list
 * reader drops those nulls. Pets and equipment from the server go through their own classes,
 * because they hold more than a quantity. The setters notify listeners, so changes to a shared
 * object reach everyone who listens to it.
 */
#include "model/item/ItemData.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/character/Character.h"
#include "model/equipment/EquipmentData.h"
#include "model/item/ItemBook.h"
#include "model/pet/PetData.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Events.h"

namespace {

// Returns null and warns staff if the catalogue doesn't contain the item.
Record<ItemRef> find(int id, int itemType) {
  Record<ItemRef> item = ItemBook::lookup(id, itemType);
  if (!item) ItemRef::warnMissing(id, itemType);
  return item;
}

Ref<PetData> readPet(const ServerObject& object) {
  // Use the player's own equipment objects, so that changing a piece also updates the pet that
  // wears it.
  const Character* player = Character::current();
  // Without a current player there is no equipment list to share, so null is passed instead.
  return PetData::fromEsObject(object, player ? &player->equipment() : nullptr);
}

}  // namespace

// The event is sent even if the new quantity equals the old one. The value is stored first, so
// listeners that call qty() see the new one.
void ItemData::setQty(int qty) {
  qty_ = qty;
  dispatch(event::change);
}

void ItemData::setSkin(int skin) {
  skin_ = skin;
  dispatch(event::change);
}

Ref<ItemData> ItemData::fromXml(const pugi::xml_node& element) {
  const int type = ItemRef::getItemType(XMLReader::text(element, "type"));
  // An unknown type name gives type 0, which has no catalogue, so it ends in the same warning and
  // null as an unknown id.
  const Record<ItemRef> item = find(XMLReader::integer(element, "id"), type);
  if (!item) return nullptr;

  // A piece of equipment becomes a sample built from its record, and its "qty" and "skin"
  // attributes aren't read. The static cast relies on the type check in this line.
  if (type == ItemRef::ITEM_TYPE_EQUIPMENT)
    return EquipmentData::sample(std::static_pointer_cast<const EquipmentRef>(item));
  return make<ItemData>(item, XMLReader::integer(element, "qty", 1),
                        XMLReader::integer(element, "skin"));
}

ItemList ItemData::fromXMLList(const XMLReader::Elements& elements) {
  ItemList items;
  for (const pugi::xml_node& element : elements)
    if (Ref<ItemData> item = fromXml(element)) items.push_back(std::move(item));
  return items;
}

Ref<ItemData> ItemData::fromEsObject(const ServerObject& object) {
  if (!object.has(EsConstants::ITEM_ID)) return nullptr;

  const int id = object.getInteger(EsConstants::ITEM_ID);
  const int type = object.getInteger(EsConstants::ITEM_TYPE);
  const int qty = object.getInteger(EsConstants::ITEM_QTY);
  const int skin = object.getInteger(EsConstants::PET_SKIN, 0);

  // Battlefield units are read by the pet reader too, although they have their own item type.
  const bool isPet = type == ItemRef::ITEM_TYPE_PET || type == ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT;
  const bool isEquipment = type == ItemRef::ITEM_TYPE_EQUIPMENT;
  if (!isPet && !isEquipment) {
    const Record<ItemRef> record = find(id, type);
    return record ? make<ItemData>(record, qty, skin) : nullptr;
  }

  Ref<ItemData> item;
  if (isPet)
    item = readPet(object);
  else
    item = EquipmentData::fromEsObject(object);
  if (!item) return nullptr;

  // Pets and equipment don't read all of these values themselves.
  item->setQty(qty);
  // Without a skin in the reply, `skin` is 0, and the item keeps whatever skin its reader gave it.
  if (skin > 0) item->setSkin(skin);
  return item;
}

std::optional<ItemList> ItemData::listFromEsObject(const ServerObject& object) {
  if (!object.has(EsConstants::ITEM_LIST)) return std::nullopt;
  return readList(object, EsConstants::ITEM_LIST, fromEsObject);
}

// The skin isn't written, so an item that is sent and read back by these functions loses it.
// Returns the same object, so that more fields can be chained.
ServerObject& ItemData::toEsObject(ServerObject& object) const {
  return object.setInteger(EsConstants::ITEM_ID, itemID())
      .setInteger(EsConstants::ITEM_TYPE, itemType())
      .setInteger(EsConstants::ITEM_QTY, qty_);
}

ServerObject& ItemData::listToEsObject(ServerObject& object, const ItemList& items) {
  // The entries are created at full size first, so that each item can fill its own place and the
  // order is kept. The list must not contain null.
  std::vector<ServerObject> entries(items.size());
  for (std::size_t i = 0; i < items.size(); ++i) items[i]->toEsObject(entries[i]);
  return object.setObjects(EsConstants::ITEM_LIST, std::move(entries));
}

// The first entry for an item becomes its stack, and later ones are added to it. Entries of 5
// gold, 2 gems of one kind and 3 gold give 8 gold and 2 gems, in that order.
ItemList ItemData::condenseItems(const ItemList& items) {
  ItemList condensed;
  for (const Ref<ItemData>& item : items) {
    // Only id and type are compared, so entries with different skins merge and the first one's
    // skin stays.
    const auto stack = std::ranges::find_if(
        condensed, [&](const auto& other) { return other->is(*item->itemRef()); });
    if (stack == condensed.end()) {
      condensed.push_back(item);
    } else {
      // This also changes the caller's item, which is the same object.
      const double total = double((*stack)->qty()) + item->qty();  // could overflow an integer
      (*stack)->setQty(toInt(total));
    }
  }
  return condensed;
}

// Counts entries with a quantity of 0 too, and returns false for an empty list.
bool ItemData::containsItemType(const ItemList& items, int itemType) {
  return std::ranges::any_of(items, [=](const auto& item) { return item->itemType() == itemType; });
}
