#pragma once

#include "model/item/ItemData.h"

// A named list of items that a battle can drop.
class LootRef : public BaseRef {
 public:
  LootRef(int id, const pugi::xml_node& table);

  const ItemList& loot() const { return loot_; }
  // Returns true if the list contains this item, or another one with the same name.
  static bool isItemInVector(const ItemRef& item, const ItemList& items);

 private:
  ItemList loot_;
};

class LootBook {
 public:
  static void init();
  // Returns the first table with exactly this name.
  static Record<LootRef> getLootByName(std::string_view name);
  // Returns the tables in a comma-separated list of names. Unknown names are ignored.
  static std::vector<Record<LootRef>> parseString(std::string_view names);

 private:
  static inline IdTable<LootRef> tables_;
};
