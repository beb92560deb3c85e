#pragma once

#include <vector>

#include "model/bundles/BundleBook.h"

class ServerObject;

struct RefreshStoreTypes {
  enum { FUSION_SHOP = 1 };
};

// One offer of a store whose stock is replaced from time to time.
struct RefreshStoreItemData {
  // Those that no catalogue has are left out.
  static std::vector<RefreshStoreItemData> listFromEsObject(const ServerObject& answer);

  // The offer as the shop's tiles can show it.
  Record<BundleRef> toFakeBundleRef() const;

  Record<ItemRef> itemRef;  // never none
  int qty = 0;
  int cost = 0, costType = 0;  // the number of a currency
  bool sold = false;
};

// What such a store holds for the player.
struct RefreshStoreData {
  static RefreshStoreData fromEsObject(const ServerObject& answer);

  // Marks every offer of that item.
  void setItemSold(int id, int itemType);

  int storeType = 0;
  double expiration = 0;                     // a date
  int refreshCost = 0, refreshCostType = 0;  // the number of a currency
  std::vector<RefreshStoreItemData> items;
};
