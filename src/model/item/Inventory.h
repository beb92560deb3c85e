#pragma once

#include "model/item/ItemData.h"

// The player's stacks of items, one for each item. A stack that is used up stays, with quantity 0.
class Inventory {
 public:
  Inventory() = default;
  explicit Inventory(ItemList items) : items_(std::move(items)) {}
  static Inventory fromEsObject(const ServerObject& object);

  // The stack of an item, whatever its quantity.
  Ref<ItemData> getItem(int id, int itemType) const;
  // The stacks that hold something.
  ItemList getItemsByType(int itemType) const;
  Ref<ItemData> getFirstItemByType(int itemType) const;
  // The new stack; none, and nothing changed, when the item has one already.
  Ref<ItemData> insertItem(const Record<ItemRef>& item, int qty = 1);

  ItemList& items() { return items_; }
  const ItemList& items() const { return items_; }
  ItemList getItems() const { return items_; }

 private:
  ItemList items_;
};
