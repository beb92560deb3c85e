#pragma once

#include "model/item/ItemData.h"
#include "model/item/ItemSortKey.h"
#include "ui/dropdown/RevampedDropdown.h"

class SaveState;

// Lets the player choose the sort order of items, and saves the selected index.
class SortDropdown : public RevampedDropdown {
 public:
  struct Order {
    std::string label;
    std::vector<ItemSortKey> keys;  // the first key has the highest priority
    bool ascending = false;
  };

  // Offers the orders in `first`, followed by rarity and each visible stat.
  SortDropdown(std::vector<Order> first, int (SaveState::*load)() const,
               void (SaveState::*save)(int));

  // Returns the items in the selected order. Gems are sorted by the stats that they would have in
  // `piece`.
  ItemList sorted(const ItemList& items, const EquipmentData* piece = nullptr) const;
};
