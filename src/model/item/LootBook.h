#pragma once

#include "model/item/ItemData.h"

// A named list of what a battle can drop.
class LootRef : public BaseRef {
 public:
  LootRef(int id, const pugi::xml_node& table);

  const ItemList& loot() const { return loot_; }
  // Whether a list has the item or another of the same name.
  static bool isItemInVector(const ItemRef& item, const ItemList& items);

 private:
  ItemList loot_;
};

class LootBook {
 public:
  static void init();
  // The first table of exactly this name.
  static Record<LootRef> getLootByName(std::string_view name);
  // The tables named in a list with commas; names without a table are left out.
  static std::vector<Record<LootRef>> parseString(std::string_view names);

 private:
  static inline IdTable<LootRef> tables_;
};
