#pragma once

#include "model/item/ItemRef.h"

// Finds the items of all catalogues by type and number.
class ItemBook {
 public:
  static Record<ItemRef> lookup(int id, int itemType);
  // Every record of a type that has a list of its own on a screen; empty for the other types.
  static std::vector<Record<ItemRef>> getItems(int itemType);
  // Every record that staff can give away.
  static std::vector<Record<ItemRef>> getAllItems();
};
