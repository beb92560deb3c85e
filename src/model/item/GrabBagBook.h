#pragma once

#include "model/item/ItemLoot.h"

// A bag that contains random items from a list.
class GrabBagRef : public ItemRef {
 public:
  explicit GrabBagRef(const pugi::xml_node& bag);

  const std::vector<ItemLoot>& items() const { return items_; }
  int roll() const { return roll_; }  // number of items drawn

 private:
  std::vector<ItemLoot> items_;
  int roll_;
};

class GrabBagBook : public Catalogue<GrabBagRef> {
 public:
  static void init();
};
