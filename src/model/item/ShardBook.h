#pragma once

#include "model/item/ItemRef.h"

class PetRef;

// Shards are collected to summon and fuse a pet. They have the same id as their pet.
class ShardRef : public ItemRef {
 public:
  explicit ShardRef(const PetRef& pet);
};

class ShardBook : public Catalogue<ShardRef> {
 public:
  static void init();
};
