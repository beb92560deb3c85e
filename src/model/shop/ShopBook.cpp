/*
 * Loads the tabs and advertising banners of the shop from ShopBook.xml, and finds the tab that
 * holds a bundle. ShopBook::init() empties both lists before filling them, so it can run again.
 * Tabs for other platforms are dropped before the ids are given out, so a tab's id is its place
 * among the tabs that were kept, not its place in the file.
 */
#include "model/shop/ShopBook.h"

#include <algorithm>

#include "model/app/AppInfo.h"
#include "model/assets/AssetURL.h"
#include "runtime/core/Text.h"
#include "utility/Dates.h"

using namespace XMLReader;

namespace {

// Both lists follow the order of the enum in ShopType, because the index of a word is the
// section's value. The key "rubies" is displayed as "Diamonds".
constexpr std::string_view keys[] = {"specials", "summons", "resources", "rubies"};
constexpr const char* names[] = {"Specials", "Summons", "Resources", "Diamonds"};

// Reads a date. Returns NONE if it is missing, and `unreadable` if it is invalid.
double date(const pugi::xml_node& element, const char* name, double unreadable) {
  if (!has(element, name)) return DateRef::NONE;

  const double date = Util::parseDate(text(element, name));
  return std::isnan(date) ? unreadable : date;
}

// Reads the period of an offer. An invalid date makes it empty, so that the offer never starts.
DateRef dates(const pugi::xml_node& element) {
  // One invalid date is enough: no clock reaches a start at plus infinity, and an end at minus
  // infinity has already passed.
  constexpr double farFuture = std::numeric_limits<double>::infinity(), farPast = -farFuture;
  return DateRef(date(element, "startDate", farFuture), date(element, "endDate", farPast));
}

bool isForThisPlatform(const pugi::xml_node& tab) {
  if (!has(tab, "platforms")) return true;

  const auto platforms = AppInfo::getPlatformTypes(text(tab, "platforms"));
  return std::ranges::count(platforms, AppInfo::platform()) > 0;
}

}  // namespace

int ShopType::getShopIndex(std::string_view key) { return std::max(0, indexOfWord(keys, key)); }

std::string ShopType::getShopName(int type) {
  return type >= SPECIALS && type <= RUBIES ? names[type] : "";
}

ShopItemRef::ShopItemRef(const pugi::xml_node& item)
    : DateRef(dates(item)), bundleID(integer(item, "id")) {}

ShopTabRef::ShopTabRef(int id, const pugi::xml_node& tab)
    : id_(id), tabType_(ShopType::getShopIndex(text(tab, "name"))) {
  for (const pugi::xml_node& item : elements(tab, "items", "item")) items_.emplace_back(item);
}

SalesBannerRef SalesBannerRef::parseXML(const pugi::xml_node& banner, int sortID) {
  SalesBannerRef sale{dates(banner)};
  const pugi::xml_node image = banner.child("image");
  sale.image = text(image, "src");
  // Falls back to the normal picture, so imageURL() needs no check on Kongregate. This requires
  // sale.image to be set first.
  sale.kongImage = text(image, "srcKong", sale.image);
  sale.bundleID = integer(banner.child("item"), "id");
  sale.sortID = sortID;
  return sale;
}

std::string SalesBannerRef::imageURL() const {
  const bool onKongregate = AppInfo::platform() == AppInfo::PLATFORM_KONGREGATE;
  return AssetURL::SHOP_IMAGE_BANNERS + (onKongregate ? kongImage : image);
}

void ShopBook::init() {
  const pugi::xml_node book = XMLBook::needXML("ShopBook.xml");

  records_.clear();
  for (const pugi::xml_node& tab : elements(book, "tabs", "tab")) {
    if (!isForThisPlatform(tab)) continue;
    // If the second of three tabs is for another platform, the others get the ids 0 and 1.
    const int id = size();  // leaves no gaps for the tabs of other platforms
    records_.put(id, std::make_shared<const ShopTabRef>(id, tab));
  }

  banners_.clear();
  for (const pugi::xml_node& banner : elements(book, "marketing", "banner")) {
    const int sortID = static_cast<int>(banners_.size());
    banners_.push_back(SalesBannerRef::parseXML(banner, sortID));
  }
}

// Searches the tabs in the order of their ids. As 0 is also the id of the first tab, the result
// doesn't show whether the bundle was found.
int ShopBook::getBundleTab(int bundleID) {
  for (const Record<ShopTabRef>& tab : records_)
    for (const ShopItemRef& item : tab->items())
      if (item.bundleID == bundleID) return tab->id();
  return 0;
}
