#include "model/refreshstore/RefreshStoreData.h"

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/assets/AssetURL.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ItemBook.h"
#include "model/lang/Descriptions.h"

using namespace EsConstants;

namespace {
constexpr int FAKE_BUNDLE_ID = -600;
constexpr const char* FAKE_BUNDLE_BKG = "GrabbagBG2.png";
}  // namespace

std::vector<RefreshStoreItemData> RefreshStoreItemData::listFromEsObject(
    const ServerObject& answer) {
  std::vector<RefreshStoreItemData> items;
  for (const ServerObject& entry : answer.getObjects(REFRESH_STORE_ITEMS)) {
    const ServerObject& item = entry.getObject(REFRESH_STORE_ITEM);
    const int id = item.getInteger(REFRESH_STORE_ITEM_ID);
    const int type = item.getInteger(REFRESH_STORE_ITEM_TYPE);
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
  const std::string desc =
      Util::parseString(itemRef->desc() == BaseRef::BLANK ? itemRef->name() : itemRef->desc());
  const ItemLoot loot{
      .itemData = make<ItemData>(itemRef, qty),
      .topPrize = itemRef->itemType() == ItemRef::ITEM_TYPE_PET,  // only pets are featured
      .offsetPoint = Point{0, 38},
      .scale = 0.6};
  return std::make_shared<const BundleRef>(
      BundleRef{.id = FAKE_BUNDLE_ID,
                .name = itemRef->name(),
                .desc = desc,
                .purchaseDesc = desc,
                .guildOnly = true,
                // A limit without a quantity marks the offer as sold out.
                .limitRef = {.limitType = sold ? BundleLimitType::EVER : BundleLimitType::NONE},
                .costRef = {.currencyRef = CurrencyBook::lookup(costType), .qty = cost},
                .itemsRef = {.items = {loot}},
                .background = std::string(AssetURL::GRABBAG_BACKGROUND) + FAKE_BUNDLE_BKG,
                .displayItemType = itemRef->itemType(),
                .displayItemID = itemRef->id(),
                .icon = itemRef->icon(),
                .iconScale = 1,
                .bannerTextColor = 0});
}

RefreshStoreData RefreshStoreData::fromEsObject(const ServerObject& answer) {
  return {.storeType = answer.getInteger(REFRESH_STORE_TYPE),
          .expiration = answer.getNumber(REFRESH_STORE_EXPIRATION),
          .refreshCost = answer.getInteger(REFRESH_STORE_REFRESH_COST),
          .refreshCostType = answer.getInteger(REFRESH_STORE_REFRESH_COST_TYPE),
          .items = RefreshStoreItemData::listFromEsObject(answer)};
}

void RefreshStoreData::setItemSold(int id, int itemType) {
  for (RefreshStoreItemData& item : items)
    if (item.itemRef->id() == id && item.itemRef->itemType() == itemType) item.sold = true;
}
