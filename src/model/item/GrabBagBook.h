#pragma once

#include "model/item/ItemLoot.h"

// An item that opens into some of its possible contents.
class GrabBagRef : public ItemRef {
 public:
  explicit GrabBagRef(const pugi::xml_node& bag);

  const std::vector<ItemLoot>& items() const { return items_; }
  int roll() const { return roll_; }  // how many are drawn

 private:
  std::vector<ItemLoot> items_;
  int roll_;
};

class GrabBagBook : public Catalogue<GrabBagRef> {
 public:
  static void init();
};
