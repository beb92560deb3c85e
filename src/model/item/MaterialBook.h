#pragma once

#include "model/item/ItemRef.h"

// What pets need for their training.
class MaterialRef : public ItemRef {
 public:
  explicit MaterialRef(const pugi::xml_node& material);
};

class MaterialBook : public Catalogue<MaterialRef> {
 public:
  static void init();
};
