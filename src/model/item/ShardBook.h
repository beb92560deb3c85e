#pragma once

#include "model/item/ItemRef.h"

class PetRef;

// What summons and fuses one pet. A shard has the number of its pet.
class ShardRef : public ItemRef {
 public:
  explicit ShardRef(const PetRef& pet);
};

class ShardBook : public Catalogue<ShardRef> {
 public:
  static void init();
};
