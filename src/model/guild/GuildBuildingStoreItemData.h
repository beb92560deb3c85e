#pragma once

#include <map>

#include "model/bundles/BundleBook.h"

// What one slot of a guild's store sells.
struct GuildBuildingStoreItemData {
  using Stock = std::map<int, GuildBuildingStoreItemData>;  // by slot

  int slot = 0;
  bool purchased = false;
  Ref<ItemData> item, cost;  // the cost is an amount of a currency

  // Without impossible slots and without goods that no catalogue has.
  static Stock stockFromEsObject(const ServerObject& message);

  // As the shop's tiles and popups take it.
  Record<BundleRef> toFakeBundleRef() const;
  static Record<BundleRef> dummyBundle();  // for an empty slot
};
