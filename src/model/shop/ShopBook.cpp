#include "model/shop/ShopBook.h"

#include <algorithm>

#include "model/app/AppInfo.h"
#include "model/assets/AssetURL.h"
#include "runtime/core/Text.h"
#include "utility/Dates.h"

using namespace XMLReader;

namespace {

constexpr std::string_view keys[] = {"specials", "summons", "resources", "rubies"};
constexpr const char* names[] = {"Specials", "Summons", "Resources", "Diamonds"};

constexpr double never = std::numeric_limits<double>::infinity();

// Reads a date. Returns NONE if it is missing, and `unreadable` if it is invalid.
double date(const pugi::xml_node& element, const char* name, double unreadable) {
  if (!has(element, name)) return DateRef::NONE;
  const double date = Util::parseDate(text(element, name));
  return std::isnan(date) ? unreadable : date;
}

DateRef dates(const pugi::xml_node& element) {
  return DateRef(date(element, "startDate", never), date(element, "endDate", -never));
}

bool isForThisPlatform(const pugi::xml_node& tab) {
  return !has(tab, "platforms") ||
         std::ranges::count(AppInfo::getPlatformTypes(text(tab, "platforms")), AppInfo::platform());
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
  const pugi::xml_node image = banner.child("image");
  return {dates(banner),
          text(image, "src"),
          text(image, "srcKong", text(image, "src")),
          integer(banner.child("item"), "id"),
          false,
          sortID};
}

std::string SalesBannerRef::imageURL() const {
  const bool onKongregate = AppInfo::platform() == AppInfo::PLATFORM_KONGREGATE;
  return AssetURL::SHOP_IMAGE_BANNERS + (onKongregate ? kongImage : image);
}

void ShopBook::init() {
  const pugi::xml_node book = XMLBook::needXML("ShopBook.xml");
  records_.clear();
  for (const pugi::xml_node& tab : elements(book, "tabs", "tab"))
    if (isForThisPlatform(tab))
      records_.put(size(), std::make_shared<const ShopTabRef>(size(), tab));
  banners_.clear();
  for (const pugi::xml_node& banner : elements(book, "marketing", "banner"))
    banners_.push_back(SalesBannerRef::parseXML(banner, static_cast<int>(banners_.size())));
}

int ShopBook::getBundleTab(int bundleID) {
  const auto tab = std::ranges::find_if(records_, [=](const Record<ShopTabRef>& tab) {
    return std::ranges::count(tab->items(), bundleID, &ShopItemRef::bundleID) > 0;
  });
  return tab == records_.end() ? 0 : (*tab)->id();
}
