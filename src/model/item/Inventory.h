#pragma once

#include "model/item/ItemData.h"

// The player's items, with one stack for each item. Empty stacks are kept.
class Inventory {
 public:
  Inventory() = default;
  explicit Inventory(ItemList items) : items_(std::move(items)) {}
  static Inventory fromEsObject(const ServerObject& object);

  // Returns the stack of an item, or null. The stack may be empty.
  Ref<ItemData> getItem(int id, int itemType) const;
  // These functions ignore empty stacks.
  ItemList getItemsByType(int itemType) const;
  Ref<ItemData> getFirstItemByType(int itemType) const;
  // Returns the new stack. If there is already a stack of this item, returns null and changes
  // nothing.
  Ref<ItemData> insertItem(const Record<ItemRef>& item, int qty = 1);

  ItemList& items() { return items_; }
  const ItemList& items() const { return items_; }
  ItemList getItems() const { return items_; }

 private:
  ItemList items_;
};
