/*
 * Loads small XML catalogues and checks which bundles the shop sells, what they contain, how often
 * they can be bought and how the player's purchase counters change. The catalogue, the current
 * character, the platform and the server's clock are global, and the code under test reads them
 * from there. A test therefore first stocks the shop and sets up the player, then looks up a
 * bundle or asks a checker. Counters take the same path as messages of the server: they are built
 * as a ServerObject and read by Bundles or BundleDALC.
 */
#include "model/bundles/Bundles.h"

#include <climits>
#include <gmock/gmock.h>

#include "../Load.h"
#include "../pets/Answer.h"
#include "Project.h"
#include "dalcs/BundleDALC.h"
#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/bundles/BundleChecker.h"
#include "model/character/Character.h"
#include "model/guild/GuildData.h"
#include "model/item/MaterialBook.h"
#include "model/utility/DateRef.h"
#include "model/variable/VariableBook.h"

using namespace EsConstants;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

namespace {

constexpr double HOUR = 3'600'000, DAY = 24 * HOUR;  // in milliseconds
constexpr const char* SERVER_VERSION = "1.0";

// Base of the fixtures below. It changes global state, so its destructor has to undo what could
// leak into the next test. The catalogue of bundles isn't reset, so each test that needs one
// stocks its own.
class Shop : public testing::Test {
 protected:
  Shop() {
    // The tests rely on these records: costs may name the currency "Gold", and items may be the
    // materials 1 to 3. Any other id, such as 9, is unknown.
    load<CurrencyBook>("CurrencyBook.xml",
                       "<x><currencies><currency id='1' name='Gold'/></currencies></x>");
    load<MaterialBook>("MaterialBook.xml", R"(<x><materials><material id="1" name="a"/>
      <material id="2" name="b"/><material id="3" name="c"/></materials></x>)");
    // Must follow the loading above, so that tests that count warnings see just those of their own
    // catalogue.
    Project::WARNINGS.clear();
    // The id decides which variants of bundles exist. With 2, a test sees the even ones unless it
    // logs in again.
    login(2);
  }
  ~Shop() override {
    // The current character and the platform would otherwise outlive the test. Derived fixtures
    // and tests that set a platform rely on this reset.
    Character::setCurrent(nullptr);
    AppInfo::init({});
  }

  // Creates a new character, so the VIP level, guild and purchases of the previous one no longer
  // count. The catalogue needn't be loaded again.
  void login(int id) {
    player_ = make<Character>(id, "Rowan");
    Character::setCurrent(player_);
  }
  // Replaces the catalogue of the shop.
  static void stock(const std::string& bundles) {
    // An XML document needs a single root element, hence the added "x". The temporary string lives
    // until load() returns, so its c_str() stays valid during the call.
    load<BundleBook>("BundleBook.xml", ("<x>" + bundles + "</x>").c_str());
  }
  // Sells a single bundle with these items.
  static Record<BundleRef> stockBundleWith(const std::string& items) {
    // The empty limit and cost are needed, because a bundle that lacks one of them is skipped with
    // a warning.
    stock("<bundle id='1'><limit/><cost/><items>" + items + "</items></bundle>");
    return BundleBook::lookup(1);
  }
  // Replaces the count instead of adding to it: 3 followed by 9 means 9 purchases. A new character
  // has no Bundles yet, so the first call creates them. Needs a player in player_.
  void setPurchases(int bundleID, int count) {
    if (!player_->bundles()) player_->setBundles(std::make_shared<Bundles>());
    player_->bundles()->updateFromEsob(counter(bundleID, count));
  }

  // Returns the server's counter for the purchases of a bundle.
  static ServerObject counter(int bundleID, int count, double time = 0) {
    return ServerObject()
        .setInteger(BUNDLE_ID, bundleID)
        .setInteger(BUNDLE_NUM_USED, count)
        .setNumber(BUNDLE_TIME, time);
  }
  // Keeps order and duplicates, so ElementsAre() also checks the order of the contents. The type
  // of an item is lost: material 1 and currency 1 both become 1.
  static std::vector<int> idsOf(const std::vector<ItemLoot>& list) {
    std::vector<int> ids;
    for (const ItemLoot& loot : list) ids.push_back(loot.itemID());
    return ids;
  }

  // The same object as the current character, so a change made through it, such as a new VIP
  // level, takes effect in the code under test.
  Ref<Character> player_;
};

// Some bundles exist only for players with even or with odd ids.
class ShopVariants : public Shop {
 protected:
  // Ids in the catalogue below. Id 1 occurs there twice, once for each variant, so a lookup has to
  // choose between two records.
  static constexpr int TWO_VARIANTS = 1, COMMON = 3, FOR_GOLD = 4, MISSPELT = 5;

  // Product "p" belongs to the even variant of bundle 1 and to bundle 3, so even players meet it
  // twice. "GOLD" differs from the known currency in case, and "Shells" is unknown.
  ShopVariants() {
    stock(R"(
      <bundle id="1" name="even" abtype="even"><limit/><cost productID="p" price="1"/><items/></bundle>
      <bundle id="1" name="odd" abtype="odd"><limit/><cost productID="q"/><items/></bundle>
      <bundle id="3" name="common"><limit/><cost productID="p"/><items/></bundle>
      <bundle id="4" name="gold"><limit/><cost name="GOLD" qty="5"/><items/></bundle>
      <bundle id="5" name="misspelt" abtype="Even"><limit/><cost name="Shells"/><items/></bundle>)");
  }

  // Turns a failed lookup into the text "none", so that a test can compare it like a name and
  // doesn't dereference null.
  static std::string nameOf(int bundleID) {
    const Record<BundleRef> bundle = BundleBook::lookup(bundleID);
    return bundle ? bundle->name : "none";
  }
};

TEST_F(ShopVariants, PlayerWithEvenIdSeesOnlyEvenAndCommonBundles) {
  login(2);

  EXPECT_EQ(nameOf(TWO_VARIANTS), "even");
  EXPECT_EQ(nameOf(COMMON), "common");
}

// The catalogue was loaded while player 2 was logged in. The odd variant must still appear, so the
// choice has to follow the player at the time of the lookup.
TEST_F(ShopVariants, PlayerWithOddIdSeesOnlyOddAndCommonBundles) {
  login(7);

  EXPECT_EQ(nameOf(TWO_VARIANTS), "odd");
  EXPECT_EQ(nameOf(COMMON), "common");
}

// In C++, -1 % 2 is -1 and not 1. A check for odd ids that compares the remainder with 1 would
// give this player the even variant.
TEST_F(ShopVariants, NegativeIdCanBeOdd) {
  login(-1);

  EXPECT_EQ(nameOf(TWO_VARIANTS), "odd");
}

// The variant of this bundle is "Even". Only "even" is for players with even ids.
TEST_F(ShopVariants, MisspeltVariantIsForOddIds) {
  // For even ids the bundle is missing altogether. It isn't treated like a bundle without abtype,
  // which everyone gets.
  login(2);
  EXPECT_EQ(nameOf(MISSPELT), "none");

  login(7);
  EXPECT_EQ(nameOf(MISSPELT), "misspelt");
}

// A lookup must also work while nobody is logged in. There is no id to go by then, and the even
// variant is the default.
TEST_F(ShopVariants, WithoutPlayerEvenVariantIsShown) {
  Character::setCurrent(nullptr);

  EXPECT_EQ(nameOf(TWO_VARIANTS), "even");
}

// Player 2 gets "p" from bundles 1 and 3, but the list holds it once. Player 7 gets "q" from
// bundle 1 and "p" from bundle 3, in the order of the catalogue. Bundles without a product add
// nothing.
TEST_F(ShopVariants, ProductsAreListedOnceAndOnlyForThePlayersVariant) {
  login(2);
  EXPECT_THAT(BundleBook::getProductIDs(), ElementsAre("p"));

  login(7);
  EXPECT_THAT(BundleBook::getProductIDs(), ElementsAre("q", "p"));
}

// For player 2, bundles 1 and 3 both sell "p", and the first one wins. A search without a product
// must not find bundle 4, which costs gold and has none.
TEST_F(ShopVariants, LookupByProductFindsFirstBundleForMoney) {
  EXPECT_EQ(BundleBook::lookupProductID("p"), BundleBook::lookup(TWO_VARIANTS));
  EXPECT_FALSE(BundleBook::lookupProductID(""));
}

// An unknown currency doesn't remove the bundle but leaves its currencyRef null, so code that
// reads the price has to check it.
TEST_F(ShopVariants, NameOfCurrencyIgnoresCaseAndMayBeUnknown) {
  EXPECT_EQ(BundleBook::lookup(FOR_GOLD)->costRef.currencyRef, CurrencyBook::lookup(1));

  login(7);  // the bundle that costs shells is only for odd ids
  EXPECT_FALSE(BundleBook::lookup(MISSPELT)->costRef.currencyRef);
}

// Bundle 1 lacks its items, bundle 2 its cost and bundle 3 its limit. One missing part is enough
// to skip a bundle, and each skipped bundle gives one warning.
TEST_F(Shop, SkipsIncompleteBundlesWithWarnings) {
  stock(R"(<bundle id="1"><limit/><cost/></bundle>
    <bundle id="2"><limit/><items/></bundle>
    <bundle id="3"><cost/><items/></bundle>)");

  for (int id = 1; id <= 3; ++id) EXPECT_FALSE(BundleBook::lookup(id)) << id;
  EXPECT_EQ(Project::WARNINGS.size(), 3u);
}

TEST_F(Shop, SkipsNegativeIdsWithWarning) {
  stock(R"(<bundle id="-4"><limit/><cost/><items/></bundle>)");

  EXPECT_FALSE(BundleBook::lookup(-4));
  EXPECT_FALSE(Project::WARNINGS.empty());
}

// "GRABBAG" in capitals isn't recognised, so the bundle falls back to the type BUNDLE, while
// "Ever" is still read as EVER.
TEST_F(Shop, OnlyLimitTypesIgnoreCase) {
  stock(R"(<bundle id="5" type="GRABBAG"><limit type="Ever"/><cost/><items/></bundle>)");

  EXPECT_EQ(BundleBook::lookup(5)->type, BundleType::BUNDLE);
  EXPECT_EQ(BundleBook::lookup(5)->limitRef.limitType, BundleLimitType::EVER);
}

TEST_F(Shop, BundleOpensFromChestByDefault) {
  stock(R"(<bundle id="1"><limit/><cost/><items/></bundle>)");

  EXPECT_EQ(BundleBook::lookup(1)->crystalType, "chest");
}

// A limit also applies to the levels above, up to the next one in the list.
TEST_F(Shop, PurchaseLimitDependsOnVipLevel) {
  stock(R"(<bundle id="1"><limit type="days">
      <vip level="3"><limit num="8"/></vip>
      <vip level="1"><limit num="5"/></vip></limit><cost/><items/></bundle>)");

  // The levels are listed in descending order, so the result must not depend on their order in the
  // file. Level 2 takes the 5 of level 1, level 4 takes the 8 of level 3, and level 0 lies below
  // the first entry and gets 0.
  const BundleLimitRef& limit = BundleBook::lookup(1)->limitRef;
  EXPECT_EQ(limit.getNum(0), 0);
  EXPECT_EQ(limit.getNum(1), 5);
  EXPECT_EQ(limit.getNum(2), 5);
  EXPECT_EQ(limit.getNum(3), 8);
  EXPECT_EQ(limit.getNum(4), 8);
}

// The later entry replaces the earlier one. The numbers aren't added up, which would give 9.
TEST_F(Shop, LastPurchaseLimitForSameVipLevelCounts) {
  stock(R"(<bundle id="1"><limit type="days">
      <vip level="1"><limit num="4"/></vip>
      <vip level="1"><limit num="5"/></vip></limit><cost/><items/></bundle>)");

  EXPECT_EQ(BundleBook::lookup(1)->limitRef.getNum(1), 5);
}

TEST_F(Shop, RemainingPurchasesNeverFallBelowZeroOrExceedTheLimit) {
  stock(R"(<bundle id="1"><limit type="days"><vip level="0"><limit num="5"/></vip></limit>
      <cost/><items/></bundle>)");
  const Record<BundleRef> bundle = BundleBook::lookup(1);
  // The player has no Bundles at all here, which must count as no purchases. The loop below
  // creates them, so this check has to come first.
  EXPECT_EQ(bundle->calculateBuysRemaining(), 5);

  // The server should never send a negative number. If it does, the number counts as 0.
  const struct { int bought, left; } cases[] = {{0, 5}, {3, 5 - 3}, {9, 0}, {INT_MIN, 5}};
  // Without a lower bound, 9 purchases would leave 5 - 9 = -4. INT_MIN has to become 0 before the
  // subtraction, because 5 - INT_MIN doesn't fit into an int.
  for (const auto& [bought, left] : cases) {
    setPurchases(1, bought);
    EXPECT_EQ(bundle->calculateBuysRemaining(), left) << bought;
  }
}

// A limit with a type but no number means 0 purchases, not an unlimited number.
TEST_F(Shop, NoPurchasesRemainWithoutNumberInLimit) {
  stock(R"(<bundle id="2"><limit type="ever"/><cost/><items/></bundle>)");

  EXPECT_EQ(BundleBook::lookup(2)->calculateBuysRemaining(), 0);
}

// Extras differ from purchase limits, which also apply to higher levels: a player with level 3
// doesn't get the extra of level 2. The level is an argument here, so the player's own level
// doesn't matter.
TEST_F(Shop, ExtraItemsRequireExactVipLevel) {
  const Record<BundleRef> bundle = stockBundleWith(R"(<item type="material" id="1"/>
      <vip level="2"><item type="material" id="2"/></vip>)");

  EXPECT_THAT(idsOf(bundle->getItems(1)), ElementsAre(1));
  EXPECT_THAT(idsOf(bundle->getItems(2)), ElementsAre(1, 2));
  EXPECT_THAT(idsOf(bundle->getItems(3)), ElementsAre(1));
}

// getItems() puts common items and extras into one list. This field tells them apart afterwards.
TEST_F(Shop, ExtraItemsKnowTheirVipLevel) {
  const Record<BundleRef> bundle =
      stockBundleWith("<vip level='2'><item type='material' id='1'/></vip>");

  EXPECT_EQ(bundle->getItems(2).front().vipLevel, 2);
}

// Item 1 isn't marked, and item 2 isn't part of the contents at level 1, so there is no top prize
// at that level.
TEST_F(Shop, ExtraItemCanBeTopPrize) {
  const Record<BundleRef> bundle = stockBundleWith(R"(<item type="material" id="1"/>
      <vip level="2"><item type="material" id="2" topPrize="true"/></vip>)");

  EXPECT_THAT(idsOf(bundle->getTopPrizes(1)), IsEmpty());
  EXPECT_THAT(idsOf(bundle->getTopPrizes(2)), ElementsAre(2));
}

// Two items are dropped for different reasons. Material 9 isn't in the MaterialBook, and extras
// for level 0 don't count, although the level asked for matches them exactly.
TEST_F(Shop, ContentsIgnoreUnknownItemsAndExtrasForLevelZero) {
  const Record<BundleRef> bundle = stockBundleWith(R"(<item type="material" id="1"/>
      <item type="material" id="9"/>
      <vip level="0"><item type="material" id="3"/></vip>)");

  EXPECT_THAT(idsOf(bundle->getItems(0)), ElementsAre(1));
}

// The second group replaces the first one as a whole, so material 3 is gone and not merged with
// material 2.
TEST_F(Shop, LastExtrasForSameVipLevelCount) {
  const Record<BundleRef> bundle = stockBundleWith(R"(
      <vip level="2"><item type="material" id="3"/></vip>
      <vip level="2"><item type="material" id="2"/></vip>)");

  EXPECT_THAT(idsOf(bundle->getItems(2)), ElementsAre(2));
}

// Items without a weight get 1 each. These values aren't scaled, so here they add up to 2 and not
// to 100.
TEST_F(Shop, ItemsWithoutWeightsHaveTheSameChance) {
  const Record<BundleRef> bundle =
      stockBundleWith("<item type='material' id='1'/><item type='material' id='2'/>");

  for (const ItemLoot& loot : bundle->getItems(0)) EXPECT_EQ(loot.perc, 1);
}

// The bundle displays a material (type 2). The currency has the same id, but another type.
TEST_F(Shop, DisplayItemHasItsQuantityInTheBundle) {
  stock(R"(<bundle id="1" itemType="2" itemID="1"><limit/><cost/><items>
      <item type="currency" id="1" qty="9"/>
      <item type="material" id="1" qty="4"/></items></bundle>)");

  // Both items have id 1 and the currency comes first, so a search by id alone would return 9.
  EXPECT_EQ(BundleBook::lookup(1)->getItemDataForDisplayItem()->qty(), 4);
}

// The bundle displays a material (type 2), which only players with VIP level 2 get.
TEST_F(Shop, DisplayItemMayBeAnExtraForVipLevel) {
  stock(R"(<bundle id="1" itemType="2" itemID="1"><limit/><cost/><items>
      <vip level="2"><item type="material" id="1" qty="5"/></vip></items></bundle>)");
  const Record<BundleRef> bundle = BundleBook::lookup(1);
  // Unlike getItems(), this method takes no level and uses that of the current character. The new
  // player hasn't reached level 2, so the result is null and callers have to check it.
  EXPECT_FALSE(bundle->getItemDataForDisplayItem());

  // The level changes after the lookup, and the same record must now find the extra. The contents
  // can't be fixed when the bundle is looked up.
  player_->setVipLevel(2);

  EXPECT_EQ(bundle->getItemDataForDisplayItem()->qty(), 5);
}

// Sells seven bundles, of which six differ from "plain" in one property: guild, platform or limit.
// The tests change one condition and compare the names that remain. The player starts without a
// guild and without a VIP level.
class ShownBundles : public Shop {
 protected:
  static constexpr int TWICE = 6, DAILY = 7;  // bundles that can be bought twice, ever or each day

  ShownBundles() {
    AppInfo::init({.platform = AppInfo::PLATFORM_FACEBOOK});  // on the web
    stock(R"(
      <bundle id="1" name="plain"><limit/><cost/><items/></bundle>
      <bundle id="2" name="guild" guild="TRUE"><limit/><cost/><items/></bundle>
      <bundle id="3" name="web" platform="web"><limit/><cost/><items/></bundle>
      <bundle id="4" name="mobile" platform="mobile"><limit/><cost/><items/></bundle>
      <bundle id="5" name="vip"><limit type="days"><vip level="2"><limit num="1"/></vip></limit>
        <cost/><items/></bundle>
      <bundle id="6" name="twice"><limit type="ever"><vip level="0"><limit num="2"/></vip></limit>
        <cost/><items/></bundle>
      <bundle id="7" name="daily"><limit type="days"><vip level="0"><limit num="2"/></vip></limit>
        <cost/><items/></bundle>)");
  }

  // Returns the names of the bundles that the shop shows during this period.
  static std::vector<std::string> shown(const DateRef& period = DateRef()) {
    std::vector<std::string> names;
    // Goes through the ids in ascending order, so the names come in the order of the catalogue
    // above. A bundle with an id above 7 would need a higher end here.
    for (int id = 1; id <= 7; ++id) {
      const Record<BundleRef> bundle = BundleBook::lookup(id);
      if (BundleRef::bundleCanBeShownInShop(bundle, period)) names.push_back(bundle->name);
    }
    return names;
  }
};

// Steam sells the bundles for the web and those for phones.
TEST_F(ShownBundles, DependOnPlatform) {
  // The platform changes after the catalogue was loaded, so it has to be checked on each call. The
  // bundles "guild" and "vip" are missing on all three platforms because of the player.
  AppInfo::init({.platform = AppInfo::PLATFORM_STEAM});
  EXPECT_THAT(shown(), ElementsAre("plain", "web", "mobile", "twice", "daily"));

  AppInfo::init({.platform = AppInfo::PLATFORM_ANDROID});
  EXPECT_THAT(shown(), ElementsAre("plain", "mobile", "twice", "daily"));

  AppInfo::init({.platform = AppInfo::PLATFORM_FACEBOOK});
  EXPECT_THAT(shown(), ElementsAre("plain", "web", "twice", "daily"));
}

// Bundle 5 lists its first number at level 2, so its limit is 0 for level 1. That hides it,
// although its limit is of the type "days".
TEST_F(ShownBundles, IncludeThoseForVipLevelOnceItIsReached) {
  player_->setVipLevel(1);
  EXPECT_THAT(shown(), Not(Contains("vip")));

  player_->setVipLevel(2);
  EXPECT_THAT(shown(), Contains("vip"));
}

// It is enough that the player has guild data, even if it is empty. The attribute is written
// "TRUE", so capitals must be understood as well.
TEST_F(ShownBundles, IncludeThoseForGuildsOnlyForMembers) {
  EXPECT_THAT(shown(), Not(Contains("guild")));

  player_->setGuildPlayerData(std::make_shared<GuildPlayerData>());

  EXPECT_THAT(shown(), Contains("guild"));
}

// Both bundles have no purchases left. "daily" stays because its limit is of the type "days",
// while a limit of the type "ever" can't become free again.
TEST_F(ShownBundles, ExcludeOnlyThoseThatAreSoldOutForever) {
  setPurchases(TWICE, 2);
  setPurchases(DAILY, 2);

  EXPECT_THAT(shown(), ElementsAre("plain", "web", "daily"));
}

TEST_F(ShownBundles, ExistOnlyDuringLimitedOffer) {
  // Uses the server's clock, because offers are compared with it. The margin of an hour makes the
  // time that the test itself takes irrelevant.
  const double now = ServerPlugin::getDate();
  const DateRef current(now - HOUR, now + HOUR);
  const DateRef future(now + HOUR, now + 2 * HOUR), past(now - 2 * HOUR, now - HOUR);

  EXPECT_THAT(shown(current), Contains("plain"));
  EXPECT_THAT(shown(future), IsEmpty());
  EXPECT_THAT(shown(past), IsEmpty());
}

// A running period outweighs the limit. With the same purchases but without a period, "twice" is
// hidden.
TEST_F(ShownBundles, StayVisibleDuringLimitedOfferEvenIfSoldOut) {
  const double now = ServerPlugin::getDate();
  setPurchases(TWICE, 2);

  EXPECT_THAT(shown(DateRef(now - HOUR, now + HOUR)), Contains("twice"));
}

// An offer with an end but without a start isn't limited.
TEST_F(ShownBundles, IgnoreEndOfOfferWithoutStart) {
  // This end lies in the past, so the bundle would disappear if the end counted on its own.
  const double oneHourAgo = ServerPlugin::getDate() - HOUR;
  const DateRef endedWithoutStart(DateRef::NONE, oneHourAgo);

  EXPECT_THAT(shown(endedWithoutStart), Contains("plain"));
}

TEST_F(Shop, CountersAreReadFromLogin) {
  constexpr int bundle = 3, purchases = 1;
  // Has to become 5. Cutting off the decimals would give 4.
  constexpr double time = 4.6;

  const auto bundles = Bundles::fromEsObject(
      ServerObject().setObjects(BUNDLE_OBJ, {counter(bundle, purchases, time)}));

  EXPECT_EQ(bundles->getBundle(bundle)->num, purchases);
  EXPECT_EQ(bundles->getBundle(bundle)->time, 5);  // rounded
}

// The result is null and not an empty object, so a player may have no Bundles at all after the
// login.
TEST_F(Shop, CountersMayBeMissingInLogin) { EXPECT_FALSE(Bundles::fromEsObject({})); }

// addBundle() keeps the counter that is already there, whereas updateFromEsob() overwrites it.
TEST_F(Shop, AddingKnownBundleDoesNotResetItsCounter) {
  Bundles bundles;
  bundles.addBundle({.id = 3, .num = 1});

  bundles.addBundle({.id = 3, .num = 9});

  EXPECT_EQ(bundles.getBundle(3)->num, 1);
}

// The count in the message is a total, so 2 becomes 3 and not 5. An id without a counter gets a
// new one.
TEST_F(Shop, PurchaseUpdatesOrAddsCounter) {
  constexpr int boughtBefore = 5, newBundle = 8;
  Bundles bundles;
  bundles.addBundle({.id = boughtBefore, .num = 2});

  bundles.updateFromEsob(counter(boughtBefore, 3));
  bundles.updateFromEsob(counter(newBundle, 1));

  EXPECT_EQ(bundles.getBundle(boughtBefore)->num, 3);
  EXPECT_EQ(bundles.getBundle(newBundle)->num, 1);
}

// The message names a bundle but no count. The missing count is read as 0 and overwrites the 2.
TEST_F(Shop, CounterWithoutNumberIsReset) {
  Bundles bundles;
  bundles.addBundle({.id = 5, .num = 2});

  bundles.updateFromEsob(ServerObject().setInteger(BUNDLE_ID, 5));

  EXPECT_EQ(bundles.getBundle(5)->num, 0);
}

// A missing id must not be read as 0, or a counter for a bundle 0 would appear.
TEST_F(Shop, AnswerWithoutBundleAddsNoCounter) {
  Bundles bundles;

  bundles.updateFromEsob({});

  EXPECT_FALSE(bundles.getBundle(0));
}

TEST_F(Shop, OffersOfOtherStoresAddNoCounter) {
  constexpr int offerOfOtherStore = -600;  // their ids are negative
  Bundles bundles;

  bundles.updateFromEsob(counter(offerOfOtherStore, 1));

  EXPECT_FALSE(bundles.getBundle(offerOfOtherStore));
}

// The variable notificationBundleID names the bag that BundleChecker looks at, so BAG and the id
// in the XML must agree. Whether the bag is available also depends on its limit, its counter and
// the tutorial.
class FreeBag : public Shop {
 protected:
  static constexpr int BAG = 1;

  FreeBag() {
    load<VariableBook>(
        "VariableBook.xml",
        "<x><variables><notificationBundleID>1</notificationBundleID></variables></x>");
  }

  // Unlike login(), this reads the character from an answer of the server, which also carries the
  // state of the tutorial.
  void enter(const ServerObject& loginAnswer) {
    player_ = Character::fromEsObject(loginAnswer);
    Character::setCurrent(player_);
  }
  // Sells one bag with this type of limit.
  static void stockBag(const std::string& limitType) {
    // The limit of 1 applies from VIP level 0, so a count of 1 uses it up for any player.
    stock("<bundle id='1'><limit type='" + limitType +
          "'><vip level='0'><limit num='1'/></vip></limit><cost/><items/></bundle>");
  }
  // Returns how many days are left until the next free bag. There is one every four days.
  double daysUntilNextBag(double daysSinceLastBag) {
    constexpr double today = 20'000;  // days since 1970
    stock("<bundle id='1'><limit type='freeperday' repeat='4'/><cost/><items/></bundle>");
    // The clock stands at one o'clock and not at midnight. The expected results are whole days, so
    // the hour must not show up in them.
    ServerPlugin::setDate(today * DAY + HOUR, SERVER_VERSION);
    // Creates the counter, which the next line needs. Its time is 0 at first and is then set to
    // midnight of the day of the last bag.
    setPurchases(BAG, 1);
    player_->bundles()->getBundle(BAG)->time = (today - daysSinceLastBag) * DAY;
    // If the last bag was taken one day ago, its time is day 19,999. Four days later is day
    // 20,003, which gives 3.
    return BundleBook::lookup(BAG)->nextFreeDate() / DAY - today;
  }
};

// The counter has the time 0, which is long ago, and yet the bag stays unavailable while the count
// is 1. A count of 0 makes it available again.
TEST_F(FreeBag, IsUnavailableUntilServerResetsItsCounter) {
  enter(loginAnswer());
  stockBag("freeperday");
  EXPECT_TRUE(BundleChecker::isFreeBagAvailable());

  setPurchases(BAG, 1);
  EXPECT_FALSE(BundleChecker::isFreeBagAvailable());

  setPurchases(BAG, 0);
  EXPECT_TRUE(BundleChecker::isFreeBagAvailable());
}

TEST_F(FreeBag, IsUnavailableIfBagIsMissingOrNeverFree) {
  enter(loginAnswer());

  // The variable still names bundle 1, which no longer exists, so the checker has to cope with a
  // failed lookup.
  stock("");
  EXPECT_FALSE(BundleChecker::isFreeBagAvailable());

  stockBag("days");  // only limits how many bags the player can pay for each day
  EXPECT_FALSE(BundleChecker::isFreeBagAvailable());
}

TEST_F(FreeBag, IsUnavailableDuringTutorial) {
  const ServerObject unfinishedRail = ServerObject()
                                          .setInteger(RAIL_ID, 2)
                                          .setBoolean(TUTORIAL_IS_COMPLETED, false)
                                          .setBooleans(TUTORIAL_STEPS_COMPLETED, {false, false});
  // The same bag is available to a player with the usual login answer, so the unfinished rail
  // makes the difference.
  stockBag("freeperday");

  enter(loginAnswer().setObjects(TUTORIAL_ALL_RAILS, {unfinishedRail}));

  EXPECT_FALSE(BundleChecker::isFreeBagAvailable());
}

TEST_F(FreeBag, ReturnsFourDaysAfterItWasTaken) {
  EXPECT_EQ(daysUntilNextBag(0), 4);
  EXPECT_EQ(daysUntilNextBag(1), 3);
  EXPECT_EQ(daysUntilNextBag(3), 1);
}

TEST_F(FreeBag, ReturnsWithinFourDaysEvenIfDateIsWrong) {
  // Adding four days to these dates would give -5, 9 and -19,996 days from today. The date -5 lies
  // in the future, and 20,000 days ago is the start of 1970. The result has to stay between 1 and
  // 4 all the same.
  for (double wrongDate : {9, -5, 20'000}) {
    EXPECT_GE(daysUntilNextBag(wrongDate), 1) << wrongDate;
    EXPECT_LE(daysUntilNextBag(wrongDate), 4) << wrongDate;
  }
}

// Keeps the player's counters up to date. Records the requests instead of sending them.
class CounterUpdates : public Shop {
 protected:
  CounterUpdates() {
    // The lambda captures nothing, so it can reach the list of requests only because that is
    // static. It keeps just the action code of a request.
    DataAccess::transport = [](const ServerObject& request) {
      requests.push_back(request.getInteger(ACTION_TYPE));
    };
    // Captures this, so it must not run once the fixture is gone.
    BundleChecker::internalDispatcher().on(event::change, listener_.get(), [this] { ++updates_; });
    // Comes before the start of the timer, so that the timer begins on day 20,000 and the next
    // midnight is at DAY.
    setTime(HOUR);
    BundleChecker::createInternalTimer();
    // The list is static and may still hold requests of an earlier test or of the start above.
    requests.clear();
  }
  // The transport is global. Without this line, later tests would still write their requests into
  // the list.
  ~CounterUpdates() override { DataAccess::transport = ServerPlugin::send; }

  // Sets the milliseconds since midnight of the day on which the player logged in.
  static void setTime(double milliseconds) {
    // Moves the clock first and then fires the timer by hand, so listeners see the new time and no
    // test has to wait.
    ServerPlugin::setDate(20'000 * DAY + milliseconds, SERVER_VERSION);
    ServerPlugin::globalTimer().dispatch(event::timer);
  }
  static void receive(ServerObject message) {
    // Adds the action code of the update and passes the message straight to the parser. An empty
    // message thus becomes an answer without any counters.
    BundleDALC::parse(message.setInteger(ACTION_TYPE, BundleDALC::UPDATE_BUNDLES.code));
  }
  // Returns a message that says how often the player has bought bundle 1.
  static ServerObject purchases(int count) {
    // The counters are in a list, as in the login. A purchase, in contrast, brings a single
    // counter without a list.
    return ServerObject().setObjects(BUNDLE_OBJ, {counter(1, count)});
  }

  static inline std::vector<int> requests;
  const Ref<Dispatcher> listener_ = make<Dispatcher>();
  // Counts the change events since the fixture was created.
  int updates_ = 0;
};

TEST_F(CounterUpdates, AreRequestedOnceFiveSecondsAfterMidnight) {
  BundleChecker::createInternalTimer();  // starting it again must not double the requests

  setTime(DAY + 4900);
  EXPECT_THAT(requests, IsEmpty());

  // The first step passes the limit of five seconds. The second is one second later on the same
  // day and must not send another request.
  setTime(DAY + 5100);
  setTime(DAY + 6100);
  EXPECT_THAT(requests, ElementsAre(BundleDALC::UPDATE_BUNDLES.code));
}

// The server's messages contain counters but no prices. The update must therefore change the
// existing Bundles or carry the prices over, or they would be lost. Each of the two messages
// causes one event.
TEST_F(CounterUpdates, ReplaceCountersButKeepPricesOfStore) {
  receive(purchases(1));
  player_->bundles()->setIapData({{"gems", "Gems", "4,99 €"}});

  receive(purchases(2));

  EXPECT_EQ(player_->bundles()->getBundle(1)->num, 2);
  EXPECT_EQ(player_->bundles()->getIAPData("gems")->price, "4,99 €");
  EXPECT_EQ(updates_, 2);
}

// The failed answer carries a count of 2, which must be ignored, and the empty one must not be
// taken for a list without purchases. Neither causes an event, so the number of updates stays at
// 1.
TEST_F(CounterUpdates, FailedOrEmptyAnswerKeepsCounters) {
  receive(purchases(1));

  receive(purchases(2).setInteger(ACTION_ERROR, 1));
  receive({});

  EXPECT_EQ(player_->bundles()->getBundle(1)->num, 1);
  EXPECT_EQ(updates_, 1);
}

}  // namespace
