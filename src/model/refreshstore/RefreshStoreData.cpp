/*
 * Turns a server answer into the stock of a store, and turns an offer into a bundle with one item
 * for the shop to display. RefreshStoreData reads the fields of the store itself and leaves the
 * offers to listFromEsObject(), which finds their items in ItemBook. A bundle is a snapshot:
 * setItemSold() changes the offers, so a bundle made earlier must be made again to show the sale.
 */
#include "model/refreshstore/RefreshStoreData.h"

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/assets/AssetURL.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ItemBook.h"
#include "model/lang/Descriptions.h"

using namespace EsConstants;

namespace {

// All converted offers share this id, so it can't tell two of them apart.
constexpr int FAKE_BUNDLE_ID = -600;
constexpr const char* FAKE_BUNDLE_BKG = "GrabbagBG2.png";

// Returns the item as the contents of a bundle. On a shop tile, pets appear as top prizes, and all
// other items as thumbnails.
ItemLoot contentsOf(const Record<ItemRef>& item, int qty) {
  return {.itemData = make<ItemData>(item, qty),
          .topPrize = item->itemType() == ItemRef::ITEM_TYPE_PET,
          .offsetPoint = Point{0, 38},
          .scale = 0.6};
}

}  // namespace

std::vector<RefreshStoreItemData> RefreshStoreItemData::listFromEsObject(
    const ServerObject& answer) {
  std::vector<RefreshStoreItemData> items;
  for (const ServerObject& entry : answer.getObjects(REFRESH_STORE_ITEMS)) {
    const ServerObject& item = entry.getObject(REFRESH_STORE_ITEM);
    const int id = item.getInteger(REFRESH_STORE_ITEM_ID);
    const int type = item.getInteger(REFRESH_STORE_ITEM_TYPE);
    // An item is identified by its id and type together. Dropping unknown ones here keeps itemRef
    // from being null, which toFakeBundleRef() and setItemSold() rely on.
    if (const Record<ItemRef> record = ItemBook::lookup(id, type))
      items.push_back({.itemRef = record,
                       .qty = item.getInteger(REFRESH_STORE_ITEM_QTY),
                       .cost = item.getInteger(REFRESH_STORE_ITEM_COST),
                       .costType = item.getInteger(REFRESH_STORE_ITEM_COST_TYPE),
                       .sold = item.getBoolean(REFRESH_STORE_ITEM_IS_SOLD)});
    else
      ItemRef::warnMissing(id, type);
  }
  return items;
}

Record<BundleRef> RefreshStoreItemData::toFakeBundleRef() const {
  // An item without a description shows its name instead, in both text fields of the bundle.
  const bool hasDescription = itemRef->desc() != BaseRef::BLANK;
  const std::string desc = Util::parseString(hasDescription ? itemRef->desc() : itemRef->name());

  BundleRef bundle{.id = FAKE_BUNDLE_ID,
                   .name = itemRef->name(),
                   .desc = desc,
                   .purchaseDesc = desc,
                   .costRef = {.currencyRef = CurrencyBook::lookup(costType), .qty = cost},
                   .itemsRef = {.items = {contentsOf(itemRef, qty)}},
                   .background = std::string(AssetURL::GRABBAG_BACKGROUND) + FAKE_BUNDLE_BKG,
                   .displayItemType = itemRef->itemType(),
                   .displayItemID = itemRef->id()};
  // A limit without a number allows no purchases, so the tile says "SOLD OUT".
  if (sold) bundle.limitRef.limitType = BundleLimitType::EVER;
  return std::make_shared<const BundleRef>(bundle);
}

RefreshStoreData RefreshStoreData::fromEsObject(const ServerObject& answer) {
  return {.storeType = answer.getInteger(REFRESH_STORE_TYPE),
          .expiration = answer.getNumber(REFRESH_STORE_EXPIRATION),
          .refreshCost = answer.getInteger(REFRESH_STORE_REFRESH_COST),
          .refreshCostType = answer.getInteger(REFRESH_STORE_REFRESH_COST_TYPE),
          .items = RefreshStoreItemData::listFromEsObject(answer)};
}

// Doesn't stop at the first match, so duplicate offers are marked too. An item with the same id
// but another type keeps its state, and without a match nothing changes.
void RefreshStoreData::setItemSold(int id, int itemType) {
  for (RefreshStoreItemData& item : items)
    if (item.itemRef->id() == id && item.itemRef->itemType() == itemType) item.sold = true;
}
