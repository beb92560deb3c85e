#pragma once

#include "model/character/CurrentPlayer.h"
#include "model/item/ItemBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"

// Pets that the veteran owns, and pets that the veteran can still collect.
enum { GLIMMOTH = 4, FERNFOX = 20, WARHOOF = 35, AURORIX = 36 };
enum { GLOOMGILL = 21, ORCHIDRA = 25, DUSKSTAG = 30 };

inline Ref<PetData> pet(int id) { return player().getPetByID(id); }

inline void setShards(int petID, int count) {
  player().setItemQty(ItemBook::lookup(petID, ItemRef::ITEM_TYPE_SHARD), count);
}

inline Ref<ItemData> item(int type, int id, int qty = 1) {
  return make<ItemData>(ItemBook::lookup(id, type), qty);
}
