#pragma once

#include "model/book/LevelValues.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ItemLoot.h"

class DateRef;
class StarterPackRef;

struct BundleType {
  enum {
    BUNDLE,  // all of its contents
    GRABBAG  // one of them, by chance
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
    FREEPERDAY,  // so many for free, then for its price
    CARDDAYS
  };
};

// The price: money, through the platform's store, or an amount of a currency.
struct BundleCostRef {
  static BundleCostRef fromXML(const pugi::xml_node& cost);

  bool isMoney = false;
  std::string productID{}, price{}, kongPrice{};  // for money
  Record<CurrencyRef> currencyRef{};              // none when the price names no currency
  int qty = 0;
};

// How often a bundle may be bought.
struct BundleLimitRef {
  static BundleLimitRef fromXML(const pugi::xml_node& limit);

  int getNum(int vipLevel) const { return vipLimits.nonZeroAt(vipLevel); }
  // Whether it can be sold out.
  bool removableLimit() const {
    return limitType != BundleLimitType::NONE && limitType != BundleLimitType::FREEPERDAY;
  }

  int limitType = BundleLimitType::NONE;
  int repeat = 0;  // days in a period
  LevelValues vipLimits{};
};

// What a bundle holds, or may hold.
struct BundleItemsRef {
  static BundleItemsRef fromXML(const pugi::xml_node& items);

  std::vector<ItemLoot> getItems(int vipLevel) const;
  std::vector<ItemLoot> getTopPrizes(int vipLevel) const;

  std::vector<ItemLoot> items{};                    // for everybody
  std::map<int, std::vector<ItemLoot>> vipItems{};  // and more for one VIP level each

 private:
  std::vector<ItemLoot> withExtras(int vipLevel) const;
};

// Something on offer. Whoever wants to show an offer of its own as the shop does makes one of
// these.
struct BundleRef {
  // A starter pack is sold as the bundle with its number and this added.
  static constexpr int STARTER_PACK_ID = 9000;

  static BundleRef fromXML(const pugi::xml_node& bundle);
  static BundleRef createFromStarterPack(const StarterPackRef& pack);

  std::vector<ItemLoot> getItems(int vipLevel) const { return itemsRef.getItems(vipLevel); }
  std::vector<ItemLoot> getTopPrizes(int vipLevel) const { return itemsRef.getTopPrizes(vipLevel); }
  // How often the player may still buy it; of a free bag, how many free ones are left. 0 without a
  // limit.
  int calculateBuysRemaining() const;
  // How many of those cost nothing.
  int freeBuys() const;
  // How many of so many units have to be paid for.
  int paidBuys(int qty) const;
  // Whether the player's counter has reached a limit that can run out.
  bool soldOut() const;
  // The date at which a free bag that is used up now is there again.
  double nextFreeDate() const;
  // The one of its items that the tile shows, or none.
  Ref<ItemData> getItemDataForDisplayItem() const;
  // Whether the shop may offer it to the player, now and on this platform. A time from one date to
  // another has to have begun and not ended. `bundle` may be none.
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
  bool canBeNew = false;  // marked as new until the player has looked at it

  // Its looks
  std::string crystalType = "chest";  // what the purchase comes out of
  std::string background{};
  int displayItemType = 0, displayItemID = 0;  // in place of the icon
  std::string icon{};
  Point iconOffset{};
  double iconScale = 0;
  std::string bannerSrc{}, bannerText{};
  Color bannerTextColor = 0xFFFFFF;
};

// What the shop sells. There are two variants of it, and the player's number decides which one is
// there for them.
class BundleBook {
 public:
  static void init();
  static Record<BundleRef> lookup(int id) { return current().lookup(id); }
  // The first with this product of the platform's store.
  static Record<BundleRef> lookupProductID(std::string_view productID);
  static std::vector<std::string> getProductIDs();

  // Whether the player gets the variant for even numbers; so does nobody at all.
  static bool isEven();

 private:
  static const IdTable<BundleRef>& current() { return isEven() ? even_ : odd_; }

  static inline IdTable<BundleRef> even_, odd_;
};
