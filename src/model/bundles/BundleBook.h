#pragma once

#include "model/book/LevelValues.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ItemLoot.h"

class DateRef;
class StarterPackRef;

struct BundleType {
  enum {
    BUNDLE,  // contains all of its items
    GRABBAG  // contains one random item
  };
};

struct BundlePlatformType {
  enum { ALL, WEB, MOBILE };
};

struct BundleLimitType {
  enum {
    NONE,
    DAYS,
    MONTHS,
    EVER,
    FREEPERDAY,  // free a few times a day, then at its normal price
    CARDDAYS
  };
};

// The price of a bundle, either in real money or in a currency of the game.
struct BundleCostRef {
  static BundleCostRef fromXML(const pugi::xml_node& cost);

  bool isMoney = false;
  std::string productID{}, price{}, kongPrice{};  // only set if the bundle costs money
  Record<CurrencyRef> currencyRef{};              // null for money or an unknown currency
  int qty = 0;
};

// Limits how often a player can buy a bundle.
struct BundleLimitRef {
  static BundleLimitRef fromXML(const pugi::xml_node& limit);

  int getNum(int vipLevel) const { return vipLimits.nonZeroAt(vipLevel); }
  // Returns true if the bundle can sell out.
  bool removableLimit() const {
    return limitType != BundleLimitType::NONE && limitType != BundleLimitType::FREEPERDAY;
  }

  int limitType = BundleLimitType::NONE;
  int repeat = 0;  // length of the period in days
  LevelValues vipLimits{};
};

// The items that a bundle contains or may contain.
struct BundleItemsRef {
  static BundleItemsRef fromXML(const pugi::xml_node& items);

  std::vector<ItemLoot> getItems(int vipLevel) const;
  std::vector<ItemLoot> getTopPrizes(int vipLevel) const;

  std::vector<ItemLoot> items{};                    // items for all players
  std::map<int, std::vector<ItemLoot>> vipItems{};  // additional items by VIP level

 private:
  std::vector<ItemLoot> withExtras(int vipLevel) const;
};

// An offer in the shop.
struct BundleRef {
  // Added to the id of a starter pack to get the id of its bundle.
  static constexpr int STARTER_PACK_ID = 9000;

  static BundleRef fromXML(const pugi::xml_node& bundle);
  static BundleRef createFromStarterPack(const StarterPackRef& pack);

  std::vector<ItemLoot> getItems(int vipLevel) const { return itemsRef.getItems(vipLevel); }
  std::vector<ItemLoot> getTopPrizes(int vipLevel) const { return itemsRef.getTopPrizes(vipLevel); }
  // Returns how many more of these bundles the player can buy, or 0 if there is no limit. If the
  // bundle is free a few times a day, counts only the free ones.
  int calculateBuysRemaining() const;
  // Returns how many free bundles the player can still get.
  int freeBuys() const;
  // Returns how many of `qty` units the player has to pay for.
  int paidBuys(int qty) const;
  // Returns true if the player has reached a limit and can't buy the bundle any more.
  bool soldOut() const;
  // Returns the date of the next free bundle. Call this only when no free bundles are left.
  double nextFreeDate() const;
  // Returns the item that is shown on the tile, or null.
  Ref<ItemData> getItemDataForDisplayItem() const;
  // Returns true if the shop can currently offer the bundle to the player. `bundle` may be null.
  static bool bundleCanBeShownInShop(const Record<BundleRef>& bundle, const DateRef& dates);

  int id = 0;
  std::string name{};
  int type = BundleType::BUNDLE;
  int vipExp = 0;
  std::string desc{}, purchaseDesc{};
  int platform = BundlePlatformType::ALL;
  bool guildOnly = false;
  BundleLimitRef limitRef{};
  BundleCostRef costRef{};
  BundleItemsRef itemsRef{};
  ItemList guildItems{};
  bool canBeNew = false;  // marked as new until the player has seen it

  // Appearance
  std::string crystalType = "chest";  // container that opens after the purchase
  std::string background{};
  int displayItemType = 0, displayItemID = 0;  // item shown instead of the icon
  std::string icon{};
  Point iconOffset{};
  double iconScale = 0;
  std::string bannerSrc{}, bannerText{};
  Color bannerTextColor = 0xFFFFFF;
};

// All offers in the shop. Players with even ids and players with odd ids see different variants.
class BundleBook {
 public:
  static void init();
  static Record<BundleRef> lookup(int id) { return current().lookup(id); }
  // Returns the first bundle with this product id in the platform's store.
  static Record<BundleRef> lookupProductID(std::string_view productID);
  static std::vector<std::string> getProductIDs();

  // Returns true if the player's id is even, or if nobody is logged in.
  static bool isEven();

 private:
  static const IdTable<BundleRef>& current() { return isEven() ? even_ : odd_; }

  static inline IdTable<BundleRef> even_, odd_;
};
