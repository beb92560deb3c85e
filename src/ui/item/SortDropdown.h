#pragma once

#include "model/item/ItemData.h"
#include "model/item/ItemSortKey.h"
#include "ui/dropdown/RevampedDropdown.h"

class SaveState;

// Lets the player choose the order of some items, and remembers the position of the choice.
class SortDropdown : public RevampedDropdown {
 public:
  struct Order {
    std::string label;
    std::vector<ItemSortKey> keys;  // the later ones decide ties
    bool ascending = false;
  };

  // After the given orders come those by rarity and by each stat that players are shown.
  SortDropdown(std::vector<Order> first, int (SaveState::*load)() const,
               void (SaveState::*save)(int));

  // Gems count with what they give in the piece.
  ItemList sorted(const ItemList& items, const EquipmentData* piece = nullptr) const;
};
