#pragma once

#include "model/item/ItemData.h"

// A recipe for making an item from other items.
class CraftRef {
 public:
  explicit CraftRef(const pugi::xml_node& craft);

  int id() const { return id_; }
  const ItemList& items() const { return items_; }
  const Ref<ItemData>& result() const { return result_; }
  // Returns true if the player has the ingredients and can receive the result.
  bool isCraftable() const;

 private:
  int id_;
  ItemList items_;
  Ref<ItemData> result_;
};

class CraftBook : public Catalogue<CraftRef> {
 public:
  static void init();
};
