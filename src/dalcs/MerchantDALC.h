/*
 * Sends the requests for crafting, buying services and buying items.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class ItemRef;

class MerchantDALC : public DALC<MerchantDALC, ServerPlugin::MERCHANT_DALC> {
 public:
  /* Code 3 isn't used here, so PURCHASE_ITEM is 4 and not the next number. */
  static constexpr Action CRAFT{1, "CRAFT"}, BUY_SERVICE{2, "BUY_SERVICE"},
      PURCHASE_ITEM{4, "PURCHASE_ITEM"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<int> doCraft{CRAFT, EsConstants::CRAFT_ID};
  /* The service's id goes under ITEM_ID, without the item type that doPurchaseItem adds. Empty
     data leaves out its key. */
  static Request doBuyService(int service, int currency, int qty = 1, std::string_view data = "") {
    ServerObject request;
    request.setInteger(EsConstants::ITEM_ID, service)
        .setInteger(EsConstants::CURRENCY_ID, currency)
        .setInteger(EsConstants::ITEM_QTY, qty);
    if (!data.empty()) request.setString(EsConstants::SERVICE_DATA, data);
    return send(BUY_SERVICE, std::move(request));
  }
  static Request doPurchaseItem(const ItemRef& item, int currency, int qty = 1);
};

using MerchantDALCEvent = MerchantDALC;
