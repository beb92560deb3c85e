/*
 * Asks the server for a refresh store, for the purchase of a refresh and for the purchase of an
 * item. The store type comes first in all three requests, so one class serves every type of store.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class RefreshStoreDALC : public DALC<RefreshStoreDALC, ServerPlugin::REFRESH_STORE_DALC> {
 public:
  static constexpr Action GET_REFRESH_STORE{1, "GET_REFRESH_STORE"},
      DO_REFRESH_STORE_PURCHASE{2, "DO_REFRESH_STORE_PURCHASE"},
      DO_REFRESH_STORE_ITEM_PURCHASE{3, "DO_REFRESH_STORE_ITEM_PURCHASE"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<int> doGetRefreshStore{GET_REFRESH_STORE,
                                                 EsConstants::REFRESH_STORE_TYPE};
  static constexpr Sender<int> doPurchaseRefresh{DO_REFRESH_STORE_PURCHASE,
                                                 EsConstants::REFRESH_STORE_TYPE};
  /* All three arguments are int, so the compiler can't catch a swap: pass store type, item id,
     item type. */
  static constexpr Sender<int, int, int> doPurchaseItem{
      DO_REFRESH_STORE_ITEM_PURCHASE, EsConstants::REFRESH_STORE_TYPE,
      EsConstants::REFRESH_STORE_ITEM_ID, EsConstants::REFRESH_STORE_ITEM_TYPE};
};

using RefreshStoreDALCEvent = RefreshStoreDALC;
