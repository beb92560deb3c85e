/*
 * Builds the player's stacks from a server reply and searches them in list order. The searches
 * return the stored objects themselves, so changing a result changes the inventory.
 */
#include "model/item/Inventory.h"

#include "es/EsConstants.h"
#include "es/Lists.h"

Inventory Inventory::fromEsObject(const ServerObject& object) {
  return Inventory(
      readList(object, EsConstants::CHARACTER_INVENTORY_ITEMS, ItemData::fromEsObject));
}

Ref<ItemData> Inventory::getItem(int id, int itemType) const {
  for (const Ref<ItemData>& item : items_)
    if (item->itemID() == id && item->itemType() == itemType) return item;
  return nullptr;
}

ItemList Inventory::getItemsByType(int itemType) const {
  ItemList found;
  for (const Ref<ItemData>& item : items_)
    if (item->itemType() == itemType && item->qty() > 0) found.push_back(item);
  return found;
}

Ref<ItemData> Inventory::getFirstItemByType(int itemType) const {
  const ItemList found = getItemsByType(itemType);
  return found.empty() ? nullptr : found.front();
}

Ref<ItemData> Inventory::insertItem(const Record<ItemRef>& item, int qty) {
  // An empty stack also counts here, because getItem() returns it. To add to such an item, change
  // the quantity of the existing stack.
  if (getItem(item->id(), item->itemType())) return nullptr;
  return items_.emplace_back(make<ItemData>(item, qty));
}
