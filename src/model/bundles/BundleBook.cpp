#include "model/bundles/BundleBook.h"

#include <algorithm>
#include <array>

#include "model/app/AppInfo.h"
#include "model/assets/AssetURL.h"
#include "model/bundles/Bundles.h"
#include "model/character/Character.h"
#include "model/starterPack/StarterPackBook.h"
#include "model/utility/DateRef.h"
#include "plugins/ServerPlugin.h"
#include "utility/Dates.h"

using namespace XMLReader;

namespace {

// Names in the data files, in the order of the corresponding enums.
constexpr std::array<std::string_view, 2> types{"bundle", "grabbag"};
constexpr std::array<std::string_view, 3> platforms{"all", "web", "mobile"};
constexpr std::array<std::string_view, 6> limits{"none", "days",       "months",
                                                 "ever", "freeperday", "carddays"};

// Returns 0 for an unknown key.
template <std::size_t N>
int codeOf(const std::array<std::string_view, N>& keys, std::string_view key) {
  const auto found = std::ranges::find(keys, key);
  return found == keys.end() ? 0 : static_cast<int>(found - keys.begin());
}

int playersVipLevel() {
  const Character* player = Character::current();
  return player ? player->vipLevel() : 0;
}

// Returns how often the player has bought a bundle, or null if the server hasn't sent a counter.
const BundleData* playersCounter(int bundleID) {
  const Character* player = Character::current();
  return player && player->bundles() ? player->bundles()->getBundle(bundleID) : nullptr;
}

// Returns true if the shop may show the bundle on the player's platform. Desktop platforms, such as
// Steam, show the bundles for the web and those for mobile devices.
bool isForThisPlatform(const BundleRef& bundle) {
  switch (bundle.platform) {
    case BundlePlatformType::WEB:
      return AppInfo::isWeb() || AppInfo::isDesktop();
    case BundlePlatformType::MOBILE:
      return AppInfo::isMobile() || AppInfo::isDesktop();
    default:
      return true;
  }
}

}  // namespace

BundleCostRef BundleCostRef::fromXML(const pugi::xml_node& cost) {
  if (has(cost, "productID"))
    return {.isMoney = true,
            .productID = text(cost, "productID"),
            .price = text(cost, "price"),
            .kongPrice = text(cost, "kongPrice")};
  return {.currencyRef = CurrencyBook::lookupByName(text(cost, "name")),
          .qty = integer(cost, "qty")};
}

BundleLimitRef BundleLimitRef::fromXML(const pugi::xml_node& limit) {
  return {.limitType = codeOf(limits, lowerCase(text(limit, "type"))),
          .repeat = integer(limit, "repeat"),
          .vipLimits = LevelValues(elements(limit, "vip"), "limit", "num")};
}

BundleItemsRef BundleItemsRef::fromXML(const pugi::xml_node& items) {
  BundleItemsRef contents{.items = ItemLoot::listFromXml(elements(items, "item"))};
  for (const pugi::xml_node& vip : elements(items, "vip")) {
    const int level = integer(vip, "level");
    contents.vipItems[level] = ItemLoot::listFromXml(elements(vip, "item"), level);
  }
  return contents;
}

std::vector<ItemLoot> BundleItemsRef::withExtras(int vipLevel) const {
  std::vector<ItemLoot> all = items;
  const auto extras = vipItems.find(vipLevel);
  if (extras != vipItems.end()) all.insert(all.end(), extras->second.begin(), extras->second.end());
  return all;
}

std::vector<ItemLoot> BundleItemsRef::getItems(int vipLevel) const {
  std::vector<ItemLoot> all = vipLevel == 0 ? items : withExtras(vipLevel);

  // If no item has a weight, all have the same chance.
  if (ItemLoot::getListPercTotal(all) == 0)
    for (ItemLoot& loot : all) loot.perc = 1;
  return all;
}

std::vector<ItemLoot> BundleItemsRef::getTopPrizes(int vipLevel) const {
  std::vector<ItemLoot> prizes = withExtras(vipLevel);
  std::erase_if(prizes, [](const ItemLoot& loot) { return !loot.topPrize; });
  return prizes;
}

// Returns the limit of a bundle. Bundles for real money can't be free each day, because the
// platform's store always charges for them.
static BundleLimitRef limitOf(const pugi::xml_node& bundle) {
  const BundleLimitRef limit = BundleLimitRef::fromXML(bundle.child("limit"));
  const bool costsMoney = has(bundle.child("cost"), "productID");
  if (costsMoney && limit.limitType == BundleLimitType::FREEPERDAY) {
    warnStaff("Bundle " + text(bundle, "id") + " costs money, so it can't be free each day");
    return {};
  }
  return limit;
}

BundleRef BundleRef::fromXML(const pugi::xml_node& bundle) {
  return {.id = integer(bundle, "id"),
          .name = text(bundle, "name"),
          .type = codeOf(types, text(bundle, "type")),
          .vipExp = integer(bundle, "vipExp"),
          .desc = text(bundle, "desc"),
          .purchaseDesc = text(bundle, "purchaseDesc", text(bundle, "desc")),
          .platform = codeOf(platforms, text(bundle, "platform")),
          .guildOnly = flag(bundle, "guild"),
          .limitRef = limitOf(bundle),
          .costRef = BundleCostRef::fromXML(bundle.child("cost")),
          .itemsRef = BundleItemsRef::fromXML(bundle.child("items")),
          .guildItems = ItemData::fromXMLList(elements(bundle.child("guildItems"), "item")),
          .canBeNew = flag(bundle, "canBeNew"),
          .crystalType = text(bundle, "crystal", "chest"),
          .background = picturePath(bundle, "background", AssetURL::GRABBAG_BACKGROUND),
          .displayItemType = integer(bundle, "itemType"),
          .displayItemID = integer(bundle, "itemID"),
          .icon = picturePath(bundle, "icon", AssetURL::GRABBAG_THUMBNAIL),
          .iconOffset = point(bundle, "iconOffset"),
          .iconScale = real(bundle, "iconScale"),
          .bannerSrc = picturePath(bundle, "bannerSrc", AssetURL::SHOP_IMAGE_BANNERS_RIBBONS),
          .bannerText = text(bundle, "bannerText"),
          .bannerTextColor = static_cast<Color>(integer(bundle, "bannerTextColor", 0xFFFFFF))};
}

BundleRef BundleRef::createFromStarterPack(const StarterPackRef& pack) {
  const StarterPackPoolRef pool = pack.starterPack().value_or(StarterPackPoolRef());
  return {.id = STARTER_PACK_ID + pack.id(),  // higher than the ids of the other bundles
          .name = "Starter Pack",
          .costRef = {.isMoney = true,
                      .productID = pool.productID,
                      .price = pool.price,
                      .kongPrice = pool.kongPrice}};
}

int BundleRef::calculateBuysRemaining() const {
  const BundleData* counter = playersCounter(id);
  const int used = counter ? std::max(counter->num, 0) : 0;
  return std::max(0, limitRef.getNum(playersVipLevel()) - used);
}

int BundleRef::freeBuys() const {
  return limitRef.limitType == BundleLimitType::FREEPERDAY ? calculateBuysRemaining() : 0;
}

int BundleRef::paidBuys(int qty) const { return std::max(0, qty - freeBuys()); }

bool BundleRef::soldOut() const {
  return limitRef.removableLimit() && playersCounter(id) && calculateBuysRemaining() == 0;
}

double BundleRef::nextFreeDate() const {
  constexpr double millisecondsPerDay = 86'400'000;
  const double today = Util::utcDay(ServerPlugin::getDate());
  const double period = std::max(limitRef.repeat, 1);  // in days

  // The period starts when the player takes the first free bundle.
  const BundleData* counter = playersCounter(id);
  const double firstDay = counter && counter->time > 0 ? Util::utcDay(counter->time) : today;

  // The next period starts tomorrow at the earliest, even if the counter is outdated. It starts
  // after a whole period at the latest, even if the counter's date is in the future.
  const double earliestDay = today + 1;
  const double latestDay = today + period;
  return std::clamp(firstDay + period, earliestDay, latestDay) * millisecondsPerDay;
}

Ref<ItemData> BundleRef::getItemDataForDisplayItem() const {
  for (const ItemLoot& loot : getItems(playersVipLevel()))
    if (loot.itemID() == displayItemID && loot.itemType() == displayItemType) return loot.itemData;
  return nullptr;
}

bool BundleRef::bundleCanBeShownInShop(const Record<BundleRef>& bundle, const DateRef& dates) {
  if (!bundle || !isForThisPlatform(*bundle)) return false;

  const Character* player = Character::current();
  const bool isInGuild = player && player->guildPlayerData();
  if (bundle->guildOnly && !isInGuild) return false;

  // Some bundles are only sold from a certain VIP level on.
  const BundleLimitRef& limit = bundle->limitRef;
  if (!limit.vipLimits.empty() && limit.getNum(playersVipLevel()) == 0) return false;

  // During a limited offer, the bundle stays visible even if it is sold out.
  if (dates.isDated()) {
    const double now = ServerPlugin::getDate();
    return dates.startDate() < now && now <= dates.endDate();
  }

  // Bundles that are sold out only for now stay visible.
  return limit.limitType != BundleLimitType::EVER || bundle->calculateBuysRemaining() > 0;
}

void BundleBook::init() {
  even_.clear();
  odd_.clear();
  for (const pugi::xml_node& element : elements(XMLBook::needXML("BundleBook.xml"), "bundle")) {
    const bool isComplete =
        element.child("limit") && element.child("cost") && element.child("items");
    if (!isComplete) {
      warnStaff("Bundle " + text(element, "id") +
                " was left out because it has no limit, cost or items");
      continue;
    }

    const auto bundle = std::make_shared<const BundleRef>(BundleRef::fromXML(element));
    const std::string variant = text(element, "abtype", "both");
    if (variant == "even" || variant == "both") even_.put(bundle->id, bundle);
    if (variant != "even") odd_.put(bundle->id, bundle);  // also if the variant is unknown
  }
}

bool BundleBook::isEven() {
  const Character* player = Character::current();
  return !player || player->id() % 2 == 0;
}

Record<BundleRef> BundleBook::lookupProductID(std::string_view productID) {
  for (const Record<BundleRef>& bundle : current())
    if (bundle && bundle->costRef.isMoney && bundle->costRef.productID == productID) return bundle;
  return nullptr;
}

std::vector<std::string> BundleBook::getProductIDs() {
  std::vector<std::string> products;
  for (const Record<BundleRef>& bundle : current()) {
    if (!bundle || !bundle->costRef.isMoney) continue;
    const std::string& product = bundle->costRef.productID;
    const bool isKnown = std::ranges::count(products, product) > 0;
    if (!isKnown) products.push_back(product);
  }
  return products;
}
