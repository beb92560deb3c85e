#pragma once

#include <map>

#include "model/bundles/BundleBook.h"

struct GuildBuildingStoreItemData {
  using Stock = std::map<int, GuildBuildingStoreItemData>;  // keyed by slot

  int slot = 0;
  bool purchased = false;
  Ref<ItemData> item, cost;  // `cost` is an amount of a currency

  // Skips invalid slots and items that aren't in any catalogue.
  static Stock stockFromEsObject(const ServerObject& message);

  // Converts the item to a bundle, so that the shop's tiles and popups can show it.
  Record<BundleRef> toFakeBundleRef() const;
  static Record<BundleRef> dummyBundle();  // for an empty slot
};
