/*
 * Turns the server's list of guild store offers into a map by slot, and turns single offers into
 * bundles that the shop can display. stockFromEsObject keeps only complete offers, which
 * toFakeBundleRef depends on. Slots without an offer are absent from the map, and dummyBundle
 * supplies what to show for them.
 */
#include "model/guild/GuildBuildingStoreItemData.h"

#include "es/EsConstants.h"
#include "model/assets/AssetURL.h"
#include "model/refreshstore/RefreshStoreData.h"

using namespace EsConstants;

namespace {
// Valid slots are 0 to 99.
constexpr int MAX_SLOTS = 100;
constexpr const char* BACKGROUND = "tilecommonsummon.png";

BundleRef asOffer(const RefreshStoreItemData& item) {
  // Copies the bundle, because the shared record is read-only and the background has to be
  // replaced.
  BundleRef bundle = *item.toFakeBundleRef();
  bundle.background = std::string(AssetURL::GRABBAG_BACKGROUND) + BACKGROUND;
  return bundle;
}
}  // namespace

GuildBuildingStoreItemData::Stock GuildBuildingStoreItemData::stockFromEsObject(
    const ServerObject& message) {
  Stock stock;
  for (const ServerObject& entry : message.getObjects(GUILD_STORE_ITEMS)) {
    const GuildBuildingStoreItemData offer{
        .slot = entry.getInteger(GUILD_STORE_ITEM_SLOT_ID),
        .purchased = entry.getBoolean(GUILD_STORE_ITEM_SOLD_OUT),
        .item = ItemData::fromEsObject(entry.getObject(ITEM_DATA)),
        .cost = ItemData::fromEsObject(entry.getObject(BUNDLE_PRICE))};
    const bool hasSlot = offer.slot >= 0 && offer.slot < MAX_SLOTS;
    // toFakeBundleRef dereferences both pointers without a check, so an offer that lacks either
    // one must not get into the stock.
    const bool isKnown = offer.item && offer.cost;
    // If two valid entries name the same slot, the later one replaces the earlier one.
    if (hasSlot && isKnown) stock[offer.slot] = offer;
  }
  return stock;
}

// Requires `item` and `cost` to be set. The price is split into the amount and the id of its
// currency.
Record<BundleRef> GuildBuildingStoreItemData::toFakeBundleRef() const {
  return std::make_shared<const BundleRef>(asOffer({.itemRef = item->itemRef(),
                                                    .qty = item->qty(),
                                                    .cost = cost->qty(),
                                                    .costType = cost->itemID(),
                                                    .sold = purchased}));
}

// Returns the offer of an empty slot, because a shop tile can't do without one. It has no contents,
// but needs an item for its picture and a currency for its price.
Record<BundleRef> GuildBuildingStoreItemData::dummyBundle() {
  constexpr int gold = CurrencyRef::CURRENCY_GOLD;
  BundleRef bundle = asOffer({.itemRef = CurrencyBook::lookup(gold),
                              .qty = 0,
                              .cost = 0,
                              .costType = gold,
                              .sold = false});

  // The gold is only there for the picture and the currency, so its texts and contents must not
  // appear as something for sale.
  bundle.name.clear();
  bundle.desc.clear();
  bundle.purchaseDesc.clear();
  bundle.itemsRef.items.clear();
  return std::make_shared<const BundleRef>(std::move(bundle));
}
