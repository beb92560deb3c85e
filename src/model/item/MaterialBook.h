#pragma once

#include "model/item/ItemRef.h"

// A material that is needed to train pets.
class MaterialRef : public ItemRef {
 public:
  explicit MaterialRef(const pugi::xml_node& material);
};

class MaterialBook : public Catalogue<MaterialRef> {
 public:
  static void init();
};
