#pragma once

#include <vector>

#include "model/bundles/BundleBook.h"

class ServerObject;

struct RefreshStoreTypes {
  enum { FUSION_SHOP = 1 };
};

// An offer in a store that regularly gets new stock.
struct RefreshStoreItemData {
  // Skips items that aren't in the catalogues.
  static std::vector<RefreshStoreItemData> listFromEsObject(const ServerObject& answer);

  // Converts the offer to a bundle, so that the shop can display it.
  Record<BundleRef> toFakeBundleRef() const;

  Record<ItemRef> itemRef;  // never null
  int qty = 0;
  int cost = 0, costType = 0;  // costType is the id of a currency
  bool sold = false;
};

// The current stock of a store.
struct RefreshStoreData {
  static RefreshStoreData fromEsObject(const ServerObject& answer);

  // Marks all offers of this item as sold.
  void setItemSold(int id, int itemType);

  int storeType = 0;
  double expiration = 0;                     // date on the server's clock
  int refreshCost = 0, refreshCostType = 0;  // refreshCostType is the id of a currency
  std::vector<RefreshStoreItemData> items;
};
