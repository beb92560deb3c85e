/*
 * Builds the purchase request here because it reads the id and type from ItemRef, which the header
 * only declares.
 */
#include "dalcs/MerchantDALC.h"

#include "model/item/ItemRef.h"

Request MerchantDALC::doPurchaseItem(const ItemRef& item, int currency, int qty) {
  return send(PURCHASE_ITEM, ServerObject()
                                 .setInteger(EsConstants::ITEM_ID, item.id())
                                 .setInteger(EsConstants::ITEM_TYPE, item.itemType())
                                 .setInteger(EsConstants::ITEM_QTY, qty)
                                 .setInteger(EsConstants::CURRENCY_ID, currency));
}
