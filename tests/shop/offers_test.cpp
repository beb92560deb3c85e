/*
 * Tests the offers around the bundles: tabs and banners of the shop, starter packs and videos, and
 * also the levels for VIP points and stars. The books hold the catalogue, which is global and
 * replaced by each load, while StarterPacks and VideoOffers hold what the server has told one
 * player. Several results come from joining the two by id. The platform, the player's id and the
 * server's clock decide what is visible, so tests set them up before they ask.
 */
#include <gmock/gmock.h>

#include "../Load.h"
#include "Project.h"
#include "es/EsConstants.h"
#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/character/Character.h"
#include "model/item/MaterialBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"
#include "model/rarity/RarityBook.h"
#include "model/shop/ShopBook.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/starterPack/StarterPackBook.h"
#include "model/starterPack/StarterPacks.h"
#include "model/supersonic/VideoOfferBook.h"
#include "model/supersonic/VideoOffers.h"
#include "model/vip/VIPBook.h"
#include "plugins/ServerPlugin.h"
#include "utility/Dates.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::EndsWith;

namespace {

// Resets the global platform and player after each test. Unlike a fixture with a default player,
// it logs nobody in, so a test that depends on the id has to call login().
class Offers : public testing::Test {
 protected:
  ~Offers() override {
    AppInfo::init({});
    Character::setCurrent(nullptr);
  }
  void login(int id) {
    player_ = make<Character>(id, "Rowan");
    Character::setCurrent(player_);
  }

  // Stays null until login() is called.
  Ref<Character> player_;
};

class ShopTabs : public Offers {
 protected:
  // Loads the shop on a platform.
  static void openShop(int platform) {
    // Comes before the load, because the tabs and their numbers depend on the platform.
    AppInfo::init({.platform = platform});
    // The first two tabs differ in the space before "ios". The third has neither a name nor
    // platforms, and the fourth names an unknown section.
    load<ShopBook>("ShopBook.xml", R"(<x><tabs>
        <tab name="RUBIES" platforms="android,ios"><items><item id="1"/></items></tab>
        <tab name="rubies" platforms="android, ios"><items><item id="2"/></items></tab>
        <tab><items><item id="3"/></items></tab>
        <tab name="cakes"><items><item id="4"/><item id="5"/></items></tab></tabs>
      <marketing>
        <banner><image src="a.png"/><item id="4"/></banner>
        <banner startDate="2020-01-01T00:00:00Z"><image src="b.png"/><item id="3"/></banner>
      </marketing></x>)");
  }
  // Returns the first bundle of each tab.
  static std::vector<int> firstBundles() {
    // The first bundles of the tabs are all different, so their ids show which tabs exist and in
    // which order. Each tab must have at least one item.
    std::vector<int> bundles;
    for (int tab = 0; tab < ShopBook::size(); ++tab)
      bundles.push_back(ShopBook::lookup(tab)->items()[0].bundleID);
    return bundles;
  }
};

// Tabs without platforms appear on both. On Android all four are there, because "android" is the
// first entry of both lists and has no space before it.
TEST_F(ShopTabs, DependOnPlatform) {
  openShop(AppInfo::PLATFORM_ANDROID);
  EXPECT_THAT(firstBundles(), ElementsAre(1, 2, 3, 4));

  openShop(AppInfo::PLATFORM_IOS);  // " ios" with a space is another platform
  EXPECT_THAT(firstBundles(), ElementsAre(1, 3, 4));
}

// Tab 2 has no name and tab 3 is named "cakes". Neither is dropped, and both count as specials.
TEST_F(ShopTabs, BelongToSpecialsIfSectionIsUnknown) {
  openShop(AppInfo::PLATFORM_ANDROID);

  EXPECT_EQ(ShopBook::lookup(0)->tabType(), ShopType::RUBIES);
  EXPECT_EQ(ShopBook::lookup(2)->tabType(), ShopType::SPECIALS);
  EXPECT_EQ(ShopBook::lookup(3)->tabType(), ShopType::SPECIALS);
}

// On iOS the second tab is missing, so the tab with bundle 3 moves from 2 to 1. An id is therefore
// a position on this platform and not in the file. Behind the last tab, the lookup returns null.
TEST_F(ShopTabs, AreNumberedWithoutGaps) {
  openShop(AppInfo::PLATFORM_IOS);

  for (int id = 0; id < 3; ++id) EXPECT_EQ(ShopBook::lookup(id)->id(), id);
  EXPECT_FALSE(ShopBook::lookup(3));
}

// Bundle 5 is the second item of its tab, so the search must look at all items. The result 0 is
// also the number of the first tab, so it doesn't tell whether a bundle is sold.
TEST_F(ShopTabs, AreFoundByBundle) {
  openShop(AppInfo::PLATFORM_ANDROID);

  EXPECT_EQ(ShopBook::getBundleTab(5), 3);
  EXPECT_EQ(ShopBook::getBundleTab(9), 0);  // isn't sold
}

TEST_F(Offers, MayHaveTheirOwnBannerOnKongregate) {
  load<ShopBook>("ShopBook.xml", R"(<x><tabs/><marketing>
      <banner><image src="usual.png" srcKong="kong.png"/><item id="1"/></banner>
      <banner><image src="usual.png"/><item id="2"/></banner></marketing></x>)");
  const SalesBannerRef &withTwo = ShopBook::banners()[0], &withOne = ShopBook::banners()[1];

  // The platform changes after the load, so imageURL() has to choose the picture when it is
  // called. A banner without a picture for Kongregate falls back to the usual one.
  AppInfo::init({.platform = AppInfo::PLATFORM_KONGREGATE});
  EXPECT_THAT(withTwo.imageURL(), EndsWith("/kong.png"));
  EXPECT_THAT(withOne.imageURL(), EndsWith("/usual.png"));

  AppInfo::init({.platform = AppInfo::PLATFORM_ANDROID});
  EXPECT_THAT(withTwo.imageURL(), EndsWith("/usual.png"));
}

TEST_F(ShopTabs, BannersNameTheirBundleAndDate) {
  openShop(AppInfo::PLATFORM_ANDROID);

  const SalesBannerRef& second = ShopBook::banners()[1];
  // Banners are numbered from 0 in the order of the file, so the second one gets 1.
  EXPECT_EQ(second.sortID, 1);
  EXPECT_EQ(second.bundleID, 3);
  EXPECT_EQ(second.startDate(), Util::parseDate("2020-01-01T00:00:00Z"));
}

class DatesOfOffer : public Offers {
 protected:
  // Returns true if the shop shows an item with these dates.
  static bool isShown(const std::string& dates) {
    const std::string item = "<item id='1' " + dates + "/>";
    load<ShopBook>("ShopBook.xml",
                   ("<x><tabs><tab><items>" + item + "</items></tab></tabs></x>").c_str());
    // A bundle without any limit, guild or platform, so nothing but the dates can hide it.
    const auto bundle = std::make_shared<const BundleRef>();
    // The item of the shop serves as the period, since it carries the dates.
    return BundleRef::bundleCanBeShownInShop(bundle, ShopBook::lookup(0)->items().front());
  }
};

TEST_F(DatesOfOffer, HideItIfOneOfThemIsUnreadable) {
  // Shows that readable dates work, so the failures below come from the unreadable ones. The
  // server's clock must lie between 2020 and 2040.
  EXPECT_TRUE(isShown("startDate='2020-01-01 00:00:00' endDate='2040-01-01 00:00:00'"));

  EXPECT_FALSE(isShown("startDate='soon' endDate='2040-01-01 00:00:00'"));
  EXPECT_FALSE(isShown("startDate='2020-01-01 00:00:00' endDate='then'"));
}

// An end is ignored if there is no start, even if it is unreadable. The same end hides the item as
// soon as a start is given.
TEST_F(DatesOfOffer, HaveNoEffectWithoutStart) {
  EXPECT_TRUE(isShown(""));
  EXPECT_TRUE(isShown("endDate='then'"));
}

// Players with even and with odd ids get different contents in the same pack.
class Packs : public Offers {
 protected:
  // The ids are chosen for being even and odd. Their values don't matter otherwise.
  static constexpr int EVEN_PLAYER = 4, ODD_PLAYER = 5;
  static constexpr int FOR_ALL = 1, FOR_EVEN_PLAYERS = 2, UNKNOWN = 7;  // packs

  // Pack 1 has contents for everyone but a different product for each group. Pack 2 has a single
  // pool, so odd players find nothing in it.
  Packs() {
    load<RarityBook>("RarityBook.xml", "<x><raritys><rarity link='rare'/></raritys></x>");
    stock(R"(
      <starterPack id="1" rarity="RARE"><pools>
        <pool id="even" productID="even_pack"/>
        <pool id="odd" productID="odd_pack"/></pools></starterPack>
      <starterPack id="2"><pools><pool id="even"/></pools></starterPack>)");
  }

  // Replaces the catalogue.
  static void stock(const std::string& packs) {
    load<StarterPackBook>("StarterPackBook.xml", ("<x>" + packs + "</x>").c_str());
  }
  // Sells a single pack to a player with an even id.
  Record<StarterPackRef> stockPack(const std::string& attributes, const std::string& items = "") {
    // The pool is for even ids, so the player must have one. Otherwise the pack would have no
    // contents, and the helpers below couldn't read them.
    login(EVEN_PLAYER);
    stock("<starterPack id='1'><pools><pool id='even' " + attributes + "><view>" + items +
          "</view></pool></pools></starterPack>");
    return StarterPackBook::lookup(1);
  }
  // Reads the contents of a pack.
  StarterPackPoolRef readPack(const std::string& attributes = "") {
    // Needs a pool for the current player, which stockPack() provides. Returns a copy, so the
    // result doesn't depend on the catalogue.
    return stockPack(attributes)->starterPack().value();
  }
  // Reads an item that a pack contains.
  StarterPackItemRef readItem(const std::string& attributes) {
    constexpr const char* usualPack = "";
    // Returns a copy of the first item. The pack itself has no attributes here, so its defaults
    // apply.
    return stockPack(usualPack, "<item " + attributes + "/>")->starterPack()->items.front();
  }

  // When an offer ends, in seconds from now.
  static constexpr double ENDED = -5, ENDS_SOON = 50, ENDS_LATER = 100;

  static StarterPackData offer(int id, double secondsLeft) {
    // The clock counts milliseconds, but the server gives the end of an offer in seconds.
    const double now = ServerPlugin::getDate() / 1000;
    // Goes through the same parser as a message of the server. Status 0 is that of an open offer.
    return StarterPackData::fromEsObject(ServerObject()
                                             .setInteger(STARTER_PACK_ID, id)
                                             .setInteger(STARTER_PACK_STATUS, 0)
                                             .setNumber(STARTER_PACK_ENDTIME, now + secondsLeft));
  }
  // Returns the answer to the purchase of a pack.
  static ServerObject purchaseOf(int id) { return ServerObject().setInteger(STARTER_PACK_ID, id); }
};

// The pack itself is found for both players, and just its contents may be missing. A bundle
// differs: if it has no variant for the player, the lookup returns null.
TEST_F(Packs, ContentsDependOnPlayerId) {
  login(EVEN_PLAYER);
  EXPECT_EQ(StarterPackBook::lookup(FOR_ALL)->starterPack()->productID, "even_pack");
  EXPECT_TRUE(StarterPackBook::lookup(FOR_EVEN_PLAYERS)->starterPack());

  login(ODD_PLAYER);
  EXPECT_EQ(StarterPackBook::lookup(FOR_ALL)->starterPack()->productID, "odd_pack");
  EXPECT_FALSE(StarterPackBook::lookup(FOR_EVEN_PLAYERS)->starterPack());
}

// Only the pool "even" is for players with even ids. All others are for odd ids, even "Even".
TEST_F(Packs, MisspeltPoolIsForOddPlayers) {
  stock("<starterPack id='1'><pools><pool id='Even'/></pools></starterPack>");

  login(EVEN_PLAYER);
  EXPECT_FALSE(StarterPackBook::lookup(1)->starterPack());

  login(ODD_PLAYER);
  EXPECT_TRUE(StarterPackBook::lookup(1)->starterPack());
}

TEST_F(Packs, ShowPreviousPriceAndValue) {
  const StarterPackPoolRef pack = readPack("scratchPrice='20' valueMultiplier='2.5'");

  EXPECT_EQ(pack.scratchPrice, 20);
  EXPECT_EQ(pack.valueMultiplier, 2.5);
}

// A pack that leaves out both attributes gets these values and not 0, so it still shows a previous
// price.
TEST_F(Packs, HaveDefaultsForPreviousPriceAndValue) {
  const StarterPackPoolRef pack = readPack();

  EXPECT_EQ(pack.scratchPrice, 99.99);
  EXPECT_EQ(pack.valueMultiplier, 6);
}

// The type "cake" is unknown, but the item is kept along with its text.
TEST_F(Packs, ItemsMayHaveTheirOwnText) {
  EXPECT_EQ(readItem("type='cake' text='Yum'").caption, "Yum");
}

TEST_F(Packs, ItemsMayMoveAndEnlargeTheirIcon) {
  const StarterPackItemRef item = readItem("type='Pet' id='3' iconOffset='4,-5' iconScale='2'");

  EXPECT_EQ(item.type, ItemRef::ITEM_TYPE_PET);
  // The text "4,-5" is split into x and y. The inner parentheses are needed, because the macro
  // would otherwise take the comma for the end of its argument.
  EXPECT_EQ(item.iconOffset, (Point{4, -5}));
  EXPECT_EQ(item.iconScale, 2);
}

// The default has to be 1, since a scale of 0 would make the icon vanish.
TEST_F(Packs, ItemsHaveIconOfUsualSizeByDefault) {
  EXPECT_EQ(readItem("type='Pet' id='3'").iconScale, 1);
}

// The pack says "RARE" and the book says "rare", so the case must not matter.
TEST_F(Packs, AreItemsWithRarity) {
  const Record<StarterPackRef> pack = StarterPackBook::lookup(FOR_ALL);

  EXPECT_EQ(pack->itemType(), ItemRef::ITEM_TYPE_STARTERPACK);
  EXPECT_EQ(pack->rarityRef(), RarityBook::lookup("rare"));
}

// The shop can then treat the pack like any bundle. Its id is shifted by a constant: pack 1
// becomes STARTER_PACK_ID + 1. The product is that of the pool for the current player.
TEST_F(Packs, AreBoughtLikeBundlesForMoney) {
  const Record<StarterPackRef> pack = stockPack("productID='starter'");

  const BundleRef bundle = BundleRef::createFromStarterPack(*pack);

  EXPECT_EQ(bundle.id, BundleRef::STARTER_PACK_ID + pack->id());
  EXPECT_TRUE(bundle.costRef.isMoney);
  EXPECT_EQ(bundle.costRef.productID, "starter");
}

// Without a limit, the purchase counters of bundles don't affect a pack. Whether it has been
// bought is recorded in the status of its offer.
TEST_F(Packs, CannotSellOut) {
  const BundleRef bundle = BundleRef::createFromStarterPack(*stockPack("productID='starter'"));

  EXPECT_EQ(bundle.limitRef.limitType, BundleLimitType::NONE);
}

// The offer that ends last is added second, so neither the first nor the last position may decide.
TEST_F(Packs, NewestOfferIsTheOneThatEndsLast) {
  StarterPacks packs;

  packs.addPack(offer(1, ENDS_SOON));
  packs.addPack(offer(2, ENDS_LATER));
  packs.addPack(offer(3, ENDS_SOON));

  EXPECT_EQ(packs.getNewestData()->id, 2);
}

// Offer 2 ends later, but the purchase gives it another status, so offer 1 takes its place.
TEST_F(Packs, NewestOfferHasNotBeenBought) {
  StarterPacks packs;
  packs.addPack(offer(1, ENDS_SOON));
  packs.addPack(offer(2, ENDS_LATER));

  packs.updateFromEsob(purchaseOf(2));

  EXPECT_EQ(packs.getNewestData()->id, 1);
}

TEST_F(Packs, NewestOfferIsNullWithoutOffers) { EXPECT_FALSE(StarterPacks().getNewestData()); }

// Joins the two sources: the offer comes from the server, and its id leads to the record in the
// catalogue.
TEST_F(Packs, NewestPackIsFoundInCatalogue) {
  StarterPacks packs;

  packs.addPack(offer(FOR_ALL, ENDS_LATER));

  EXPECT_EQ(packs.getNewestStarterPackRef(), StarterPackBook::lookup(FOR_ALL));
}

// The catalogue contains pack 2, but without a pool for odd ids. A pack without contents must not
// be offered, so the record isn't returned.
TEST_F(Packs, NewestPackIsNullIfItIsNotForThisPlayer) {
  login(ODD_PLAYER);
  StarterPacks packs;

  packs.addPack(offer(FOR_EVEN_PLAYERS, ENDS_LATER));

  EXPECT_FALSE(packs.getNewestStarterPackRef());
}

// The server may offer a pack that the data file doesn't contain. Callers have to expect null even
// though there is an open offer.
TEST_F(Packs, NewestPackIsNullIfCatalogueDoesNotContainIt) {
  StarterPacks packs;

  packs.addPack(offer(UNKNOWN, ENDS_LATER));

  EXPECT_FALSE(packs.getNewestStarterPackRef());
}

// getNewPack() changes the state: it returns the first new offer and no longer treats it as new.
// The calls therefore give 1, then 7, then null. Offer 9 was not new to begin with.
TEST_F(Packs, EachNewOfferIsReportedOnce) {
  StarterPacks packs;
  packs.addPack({.id = 9, .isNew = false});
  packs.addPack({.id = 1, .isNew = true});
  packs.addPack({.id = 1, .isNew = true});  // has been offered before
  packs.addPack({.id = 7, .isNew = true});

  EXPECT_EQ(packs.getNewPack()->id, 1);
  EXPECT_EQ(packs.getNewPack()->id, 7);
  EXPECT_FALSE(packs.getNewPack());
}

// REDEEMED stands for bought offers, and CLOSED for those that ran out. Offer 2 ends at the same
// time but must stay open.
TEST_F(Packs, PurchaseClosesOnlyTheBoughtOffer) {
  StarterPacks packs;
  packs.addPack(offer(1, ENDS_LATER));
  packs.addPack(offer(2, ENDS_LATER));

  packs.updateFromEsob(purchaseOf(1));

  EXPECT_EQ(packs.getPack(1)->status, StarterPackData::PACK_REDEEMED);
  EXPECT_EQ(packs.getPack(2)->status, StarterPackData::PACK_OPEN);
}

TEST_F(Packs, PurchaseOfSomethingElseClosesNoOffer) {
  StarterPacks packs;
  packs.addPack(offer(0, ENDS_LATER));  // a missing id must not be mistaken for this one

  packs.updateFromEsob({});

  EXPECT_EQ(packs.getPack(0)->status, StarterPackData::PACK_OPEN);
}

// Offer 1 ended five seconds ago, and updatePacks() compares its end with the clock. It becomes
// CLOSED and not REDEEMED, because nobody bought it.
TEST_F(Packs, ExpiredOffersClose) {
  StarterPacks packs;
  packs.addPack(offer(1, ENDED));
  packs.addPack(offer(2, ENDS_LATER));

  packs.updatePacks();

  EXPECT_EQ(packs.getPack(1)->status, StarterPackData::PACK_CLOSED);
  EXPECT_EQ(packs.getPack(2)->status, StarterPackData::PACK_OPEN);
}

// Bundle 12 occurs in both groups, so a lookup by bundle has to choose between two offers.
class VideoOfferTest : public Offers {
 protected:
  VideoOfferTest() {
    load<VideoOfferBook>("VideoOfferBook.xml", R"(<x>
      <group id="a"><offer id="1" bundleID="11"/><offer id="2" bundleID="12"/></group>
      <group id="b"><offer id="3" bundleID="12"/></group></x>)");
  }

  // True if players have to wait until they can watch another video of this group.
  static bool isBlocked(const std::string& group, const VideoOffers& offers) {
    // An empty result means that no cooldown is running in this group.
    return !offers.getCurrentVideoDataForGroup(group).empty();
  }
};

TEST_F(VideoOfferTest, AreFoundByIdAndBundle) {
  EXPECT_EQ(VideoOfferBook::lookupByID(3)->groupID(), "b");
  EXPECT_FALSE(VideoOfferBook::lookupByID(4));
  EXPECT_EQ(VideoOfferBook::lookupByBundleID(12)->id(), 2);  // the first of two
}

// Offers 1 and 2 are in group "a", and offer 3 is in group "b".
TEST_F(VideoOfferTest, CooldownOfOneOfferBlocksOnlyItsGroup) {
  const double inOneMinute = ServerPlugin::getDate() + 60'000;
  VideoOffers offers;

  // The data names just the offer. Its group comes from the VideoOfferBook, so the catalogue must
  // be loaded first. Offer 1 is blocked too, although it wasn't watched.
  offers.setVideoData({.offerID = 2, .expiration = inOneMinute});

  EXPECT_TRUE(isBlocked("a", offers));
  EXPECT_FALSE(isBlocked("b", offers));
}

// The entry is still there, but its time has passed. Nothing has to remove it before the group is
// free again.
TEST_F(VideoOfferTest, ExpiredCooldownDoesNotBlockGroup) {
  const double oneSecondAgo = ServerPlugin::getDate() - 1000;
  VideoOffers offers;

  offers.setVideoData({.offerID = 2, .expiration = oneSecondAgo});

  EXPECT_FALSE(isBlocked("a", offers));
}

// The size is the number of levels and not the highest one, so a loop from 1 to size() would miss
// level 3 here. above() and below() skip the gap.
TEST(VIPLevels, MayHaveGaps) {
  load<VIPBook>("VIPBook.xml", "<x><levels><level level='1'/><level level='3'/></levels></x>");

  EXPECT_EQ(VIPBook::size(), 2);
  EXPECT_FALSE(VIPBook::lookup(2));
  EXPECT_EQ(VIPBook::above(1), VIPBook::lookup(3));
  EXPECT_EQ(VIPBook::below(3), VIPBook::lookup(1));
}

// The type is written in capitals and in colour. Without a type, the whole prefix is left out, but
// the line break stays.
TEST(VIPLevels, MessagesStartWithTheirType) {
  EXPECT_EQ((VIPMessageData{.type = "unlock", .desc = "More"}).getMessageHTML(),
            "<font color='#FFFF00'>UNLOCK: </font>More<br>");
  EXPECT_EQ((VIPMessageData{.type = "", .desc = "Hi"}).getMessageHTML(), "Hi<br>");
}

// The type "MoreGold" isn't a name of its own. It counts as GOLD because it contains that word.
TEST(VIPLevels, ReadMessagesAndBonuses) {
  load<VIPBook>("VIPBook.xml", R"(<x><levels><level level="3">
      <messages><message type="unlock" desc="More"/></messages>
      <bonuses><bonus type="MoreGold" multiplier="0.5"/></bonuses></level></levels></x>)");

  const Record<VIPLevelData> level = VIPBook::lookup(3);
  EXPECT_EQ(level->messages()[0].type, "unlock");
  EXPECT_EQ(level->messages()[0].desc, "More");
  EXPECT_EQ(level->bonuses()[0].getIntType(), VIPBonusTypes::GOLD);
  EXPECT_EQ(level->bonuses()[0].multiplier, 0.5);
}

// "First" refers to the order of the checks and not to the position in the text: "energyExp"
// begins with energy, yet the check for exp comes earlier. Reordering the checks would change the
// result. An unknown type gives 0.
TEST(VIPLevels, FirstKnownWordDecidesTypeOfBonus) {
  EXPECT_EQ(VIPBonusTypes::getType("energyExp"), VIPBonusTypes::CURRENCY_EXP);
  EXPECT_EQ(VIPBonusTypes::getType("ENERGY"), VIPBonusTypes::ENERGY);
  EXPECT_EQ(VIPBonusTypes::getType("vip_max_jobs"), VIPBonusTypes::VIP_MAX_JOBS);
  EXPECT_EQ(VIPBonusTypes::getType("cake"), 0);
}

// Players with fewer stars than any level needs get the lowest level. If two levels need the same
// number of stars, the higher one counts.
TEST(StarLevels, DependOnStars) {
  load<StarLevelBook>("StarLevelBook.xml", R"(<x><starLevel id="4" minStars="25"/>
    <starLevel id="1" minStars="5"/><starLevel id="2" minStars="5"/></x>)");

  // The file lists the levels out of order and has no level 3. With 5 to 24 stars, levels 1 and 2
  // both fit and 2 wins. From 25 on it is level 4, however many stars there are.
  const struct {
    int stars, level;
  } cases[] = {{0, 1}, {4, 1}, {5, 2}, {24, 2}, {25, 4}, {9999, 4}};
  for (const auto& [stars, level] : cases)
    EXPECT_EQ(StarLevelBook::lookupByStars(stars)->level(), level) << stars;
}

// For the highest level the result is -1 and not a number of stars, so callers must check it
// before they compare.
TEST(StarLevels, KnowHowManyStarsTheNextOneNeeds) {
  load<StarLevelBook>("StarLevelBook.xml", R"(<x><starLevel id="1" minStars="5"/>
    <starLevel id="2" minStars="25"/></x>)");

  EXPECT_EQ(StarLevelBook::getNextLevelStars(1), 25);
  constexpr int noHigherLevel = -1;
  EXPECT_EQ(StarLevelBook::getNextLevelStars(2), noHigherLevel);
}

// The size is the highest id plus one, unlike that of the VIPBook. A loop up to it also meets the
// levels 0, 2 and 3, which don't exist here.
TEST(StarLevels, SizeIncludesMissingLevels) {
  load<StarLevelBook>("StarLevelBook.xml", "<x><starLevel id='1'/><starLevel id='4'/></x>");

  EXPECT_EQ(StarLevelBook::size(), 4 + 1);  // levels 0 to 4
}

TEST(StarLevels, RewardPetsAndOtherItems) {
  // Both books have to be loaded before the rewards are read, because the rewards refer to their
  // records.
  load<PetBook>("PetBook.xml", "<x><pets><pet id='3' name='Rex'/></pets></x>");
  load<MaterialBook>("MaterialBook.xml",
                     "<x><materials><material id='1' name='a'/></materials></x>");
  load<StarLevelBook>("StarLevelBook.xml", R"(<x><starLevel id="2"><rewards>
      <item type="pet" id="3"/><item type="material" id="1"/></rewards></starLevel></x>)");

  const ItemList& rewards = StarLevelBook::lookup(2)->rewards();
  // Has to be ASSERT, since the next lines access both rewards by index.
  ASSERT_EQ(rewards.size(), 2u);
  // The cast gives null for any other class. A pet as a reward is an object with data of its own
  // and not just a reference to its record.
  EXPECT_TRUE(dynamic_cast<PetData*>(rewards[0].get()));
  EXPECT_EQ(rewards[1]->itemType(), ItemRef::ITEM_TYPE_MATERIAL);
}

// Even with an empty book, the lookup returns a level and not null. Its limit is so high that the
// limit of the pet is reached first.
TEST(StarLevels, OnlyThePetsOwnLimitsApplyWithoutStarLevels) {
  load<StarLevelBook>("StarLevelBook.xml", "<x/>");

  EXPECT_GT(StarLevelBook::lookupByStars(0)->maxPetLevel(), 1000);
}

}  // namespace
