#pragma once

#include "model/item/ItemRef.h"

// Looks up items of any type.
class ItemBook {
 public:
  static Record<ItemRef> lookup(int id, int itemType);
  // Returns all items of a type. For some types, such as potions, the list is always empty.
  static std::vector<Record<ItemRef>> getItems(int itemType);
  // Returns all items that staff can give to players.
  static std::vector<Record<ItemRef>> getAllItems();
};
