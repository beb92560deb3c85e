#pragma once

#include "model/book/Catalogue.h"
#include "model/utility/DateRef.h"

// The sections of the shop.
class ShopType {
 public:
  enum { SPECIALS, SUMMONS, RESOURCES, RUBIES };

  static int getShopIndex(std::string_view key);  // ignores case; SPECIALS if unknown
  static std::string getShopName(int type);
};

// A bundle on a tab of the shop, which may only be available for a limited time.
struct ShopItemRef : DateRef {
  explicit ShopItemRef(const pugi::xml_node& item);

  int bundleID;
};

class ShopTabRef {
 public:
  ShopTabRef(int id, const pugi::xml_node& tab);

  int id() const { return id_; }  // index of the tab
  const std::vector<ShopItemRef>& items() const { return items_; }
  int tabType() const { return tabType_; }  // section that contains the tab

 private:
  int id_, tabType_;
  std::vector<ShopItemRef> items_;
};

// A picture that advertises a bundle or a starter pack.
struct SalesBannerRef : DateRef {
  static SalesBannerRef parseXML(const pugi::xml_node& banner, int sortID);
  std::string imageURL() const;

  std::string image{}, kongImage{};  // file names
  int bundleID = 0;                  // id of the bundle or starter pack
  bool isStarterPack = false;
  int sortID = 0;
  int secondsLeft = 0;  // only used for starter packs
};

class ShopBook : public Catalogue<ShopTabRef> {
 public:
  static void init();
  static const std::vector<SalesBannerRef>& banners() { return banners_; }
  // Returns the index of the first tab that contains the bundle, or 0.
  static int getBundleTab(int bundleID);

 private:
  static inline std::vector<SalesBannerRef> banners_;
};
