#include <gmock/gmock.h>

#include "Droskans.h"
#include "dalcs/BundleDALC.h"
#include "dalcs/RefreshStoreDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Battles.h"
#include "model/bundles/BundleBook.h"
#include "model/bundles/BundleChecker.h"
#include "model/bundles/Bundles.h"
#include "model/error/ErrorCode.h"
#include "model/item/ItemBook.h"
#include "model/shop/ShopBook.h"
#include "model/utility/SaveState.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Loop.h"
#include "runtime/storage/Files.h"
#include "tests/PlayTest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/Shade.h"
#include "ui/refreshstore/RefreshStoreWindow.h"
#include "ui/shop/RevampedShopItemsRecievedPage.h"
#include "ui/shop/RevampedShopTile.h"
#include "ui/shop/ShopRewardSingleWindow.h"
#include "ui/utility/Effects.h"
#include "ui/utility/RowList.h"
#include "ui/vip/RevampedVIPWindow.h"
#include "ui/vip/VIPIncreasePopup.h"
#include "utility/Format.h"

using namespace EsConstants;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Reveal = RevampedShopItemsRecievedPage;

constexpr double SECOND = 1000, MINUTE = 60 * SECOND, HOUR = 60 * MINUTE;  // in milliseconds

// Offers in localserver/data/BundleBook.xml.
constexpr int FREE_BAG = 1;        // one free summon a day, then 5,000 gold each
constexpr int POUCH_OF_GOLD = 11;  // 5,000 gold for 40 diamonds
constexpr int ENERGY_REFILL = 13;  // shows a quantity on its tile
constexpr int WINTER_PARCEL = 34;  // also shows the time that is left

struct ShopScreens : PlayTest {
  // The date decides which offers are on sale.
  ShopScreens() { tellServer("clock 2026-12-10 12:00:00"); }

  void setVipLevel(int level) {
    tellServer("set veteran " + std::string(CHARACTER_VIP_LEVEL) + " " + std::to_string(level));
  }

  // Uses the free summon of the day, and returns to the window that sells more of them.
  void takeFreeBag() {
    play({"click bundle1", "click oneSummon", "until continueBtn", "click continueBtn"});
  }

  static void openOffer(int bundleID) {
    make<RevampedShopTile>(BundleBook::lookup(bundleID))->openPopup();
  }

  // A bag that can be bought `allowed` times in each period, and was bought `bought` times.
  struct Bag {
    std::string limit = "none";  // a type of limit, as in the catalogue
    int allowed = 0, bought = 0;
    std::string cost = R"(name="Diamonds" qty="10")";
  };
  static Ref<RevampedShopTile> tileOf(const Bag& bag) {
    pugi::xml_document xml;
    const std::string text = R"(<bundle id="99" name="Bag" type="grabbag">
        <limit type=")" + bag.limit +
                             R"(" repeat="7"><vip level="0"><limit num=")" +
                             std::to_string(bag.allowed) + R"("/></vip></limit>
        <cost )" + bag.cost + R"(/>
        <items><item type="pet" id="1" perc="1"/>
               <item type="material" id="1" perc="5" showInShop="false"/></items></bundle>)";
    xml.load_string(text.c_str());
    player().bundles()->updateFromEsob(
        ServerObject().setInteger(BUNDLE_ID, 99).setInteger(BUNDLE_NUM_USED, bag.bought));

    const auto tile = make<RevampedShopTile>(
        std::make_shared<const BundleRef>(BundleRef::fromXML(xml.first_child())));
    tile->loadAssets();
    return tile;
  }

  // Returns 1,200 of each of these currencies.
  static ItemList currencies(std::initializer_list<int> ids) {
    ItemList items;
    for (int id : ids)
      items.push_back(make<ItemData>(ItemBook::lookup(id, ItemRef::ITEM_TYPE_CURRENCY), 1200));
    return items;
  }

  // Shows what is in a chest, and opens it.
  Ref<Reveal> openChest(const ItemList& items) {
    const auto page = make<Reveal>(items, Reveal::CHEST_TYPE_REGULAR);
    DialogManager::showDialog(page);
    game.click("crystal");
    return page;
  }
  // Expects that a click on the prize has no effect at first, and later shows its details.
  void expectClickableOnlyLater(const Reveal& page, Point prize) {
    game.click(prize);
    EXPECT_EQ(DialogManager::getLastDialog(), &page);

    game.wait(2500);
    game.click(prize);
    EXPECT_NE(DialogManager::getLastDialog(), &page);
  }
  // Returns the plates in the summary of a reveal.
  static Sprite& platesOf(const Reveal& page) {
    return dynamic_cast<Sprite&>(*page.child<Sprite>("placeholderSummary").at(0));
  }
};

}  // namespace

TEST_F(ShopScreens, TileShowsHowManyPurchasesAreLeft) {
  game.login("veteran");

  const struct {
    const char* limit;
    int allowed, bought;
    const char* text;
  } cases[] = {{"ever", 1, 0, "ONE TIME ONLY"},
               {"ever", 4, 1, "LIMIT 3"},
               {"days", 2, 0, "LIMIT 2 PER DAY"},
               {"carddays", 2, 1, "LIMIT 1 PER 7 DAYS"},
               {"months", 2, 0, "LIMIT 2 PER MONTH"},
               {"months", 2, 3, "SOLD OUT"},
               {"days", 9999, 5, ""},
               {"none", 3, 3, ""},
               {"freeperday", 1, 0, "1 FREE BAG"},
               {"freeperday", 1, 1, "Free in: 6 Days"}};
  for (const auto& [limit, allowed, bought, text] : cases)
    EXPECT_EQ(tileOf({.limit = limit, .allowed = allowed, .bought = bought})->specialText(), text);
}

TEST_F(ShopScreens, SummonButtonsOfferFreeBagsFirstAndNoMoreThanAreLeft) {
  game.login("veteran");
  const auto expectText = [this](const char* name, const char* text) {
    if (text)
      game.expect(name, text);
    else
      game.gone(name);
  };

  constexpr const char* HIDDEN = nullptr;
  const struct {
    const char* limit;
    int left;
    const char *one, *several, *label, *allFree;
  } cases[] = {{"none", 0, "10", "100", "x10 SUMMON", HIDDEN},
               {"freeperday", 1, "FREE", "90", "x9 SUMMON + 1 FREE", HIDDEN},
               {"freeperday", 3, "FREE", "70", "x7 SUMMON + 3 FREE", "3X FREE"},
               {"freeperday", 12, "FREE", "FREE", "x10 SUMMON", "12X FREE"},
               {"days", 4, "10", "40", "x4 SUMMON", HIDDEN},
               {"days", 9999, "10", "100", "x10 SUMMON", HIDDEN},
               {"days", 1, "10", HIDDEN, HIDDEN, HIDDEN}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.limit + std::to_string(each.left));
    tileOf({.limit = each.limit, .allowed = each.left})->openPopup();
    expectText("oneSummon", each.one);
    expectText("tenSummon", each.several);
    expectText("tenLabel", each.label);
    expectText("allFreeBtn", each.allFree);
    DialogManager::clearDialogs();
  }
}

TEST_F(ShopScreens, BagForRealMoneyIsNeverFreeAndListsChances) {
  game.login("veteran");

  // The platform's store always charges for it, even if the catalogue says that it is free.
  for (const char* limit : {"none", "freeperday"}) {
    tileOf({.limit = limit, .allowed = 1, .cost = R"(productID="bag" price="1.99")"})->openPopup();
    game.expect("oneSummon", "$1.99");
    game.gone("tenSummon");
    game.expect("dropRateTxt", "%16.6");  // 1 of 6, because the hidden prize counts as well
    DialogManager::clearDialogs();
  }
}

TEST_F(ShopScreens, RejectedPurchaseCostsNothing) {
  game.login("veteran");
  const int diamonds = player().credits();
  openOffer(POUCH_OF_GOLD);
  play({"click buyBtn", "click noBtn"});

  refuseNext(game.server(), BundleDALC::BUY_ITEM, ErrorCode::BUNDLE_SOLDOUT);
  play({"click buyBtn", "click yesBtn"});

  dismiss("sold out");
  EXPECT_EQ(player().credits(), diamonds);
}

TEST_F(ShopScreens, PurchaseCountsOnceEvenIfPopupClosesBeforeAnswer) {
  game.login("veteran");
  const int gold = player().gold(), diamonds = player().credits();
  openOffer(POUCH_OF_GOLD);
  game.click("buyBtn");

  // Press the button without waiting, because game.click() would wait for the answer.
  game.aim("yesBtn");
  game.find("yesBtn").dispatch(event::click);
  DialogManager::clearDialogs();
  game.wait(500);

  EXPECT_EQ(player().gold(), gold + 5000);
  EXPECT_EQ(player().credits(), diamonds - 40);
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(ShopScreens, OpenPopupAddsItemsOfNewVipLevel) {
  play({"login veteran", "click shopBtn", "click rubiesBtn", "click bundle41",
        "gone BundleItemTile#2"});

  // The purchase raises the VIP level, which adds diamonds to later purchases.
  play({"click buyBtn", "click RevampedDialogWindow/closeBtn",
        "until summonTxt HANDFUL OF DIAMONDS", "click continueBtn", "click VIPIncreasePopup"});

  game.expect("BundleItemTile#2", "x2");
}

TEST_F(ShopScreens, PurchaseWithDiamondsRaisesVipLevelImmediately) {
  game.login("veteran");
  const int level = player().vipLevel();
  pugi::xml_node offer = game.server()
                             .data.root("BundleBook.xml")
                             .find_child_by_attribute("id", std::to_string(POUCH_OF_GOLD).c_str());
  offer.append_attribute("vipExp") = 9000;
  openOffer(POUCH_OF_GOLD);

  play({"click buyBtn", "click yesBtn", "until continueBtn"});

  EXPECT_GT(player().vipLevel(), level);
}

TEST_F(ShopScreens, HugeAmountsFit) {
  game.login("veteran");
  for (int offer : {ENERGY_REFILL, WINTER_PARCEL})
    BundleBook::lookup(offer)->getItemDataForDisplayItem()->setQty(250'000'000);

  play({"click shopBtn", "click bundlesBtn", "expect bundle34/qtyTxt x250,000,000"});
  const Rect amount = game.find("bundle34/qtyTxt").bounds(nullptr);
  const Rect timeLeft = game.find("bundle34/StopWatchCounter").bounds(nullptr);
  EXPECT_TRUE(amount.intersection(timeLeft).empty());

  play({"click resourcesBtn", "click bundle13", "expect BundleItemTile x250,000,000", "check"});
}

TEST_F(ShopScreens, FreeBagReturnsAtMidnight) {
  play({"server clock 2026-12-10 23:58:00", "login veteran"});
  DialogManager::purchaseSummons();
  takeFreeBag();
  game.click("RevampedGrabbagPopup/closeBtn");
  DialogManager::purchaseSummons();
  game.expect("bundle1", "Free in:");

  game.wait(2 * MINUTE + 5 * SECOND);

  play({"expect bundle1 1 FREE BAG", "expect bundle1/costTxt FREE"});
}

TEST_F(ShopScreens, FreeBagReturnsAfterSleepingPastMidnight) {
  play({"server clock 2026-12-10 20:00:00", "login veteran"});
  DialogManager::purchaseSummons();
  takeFreeBag();
  game.expect("oneSummon", "5,000");
  ASSERT_FALSE(BundleChecker::isFreeBagAvailable());

  game.skip(10 * HOUR);

  game.expect("oneSummon", "FREE");
  EXPECT_TRUE(BundleChecker::isFreeBagAvailable());
}

TEST_F(ShopScreens, ButtonForAllFreeBagsWorksAgainAfterMidnight) {
  tellServer("clock 2026-12-10 20:00:00");
  setVipLevel(4);  // two free bags a day
  game.login("veteran");
  DialogManager::purchaseSummons();
  play({"click bundle1", "click allFreeBtn", "until continueBtn", "click continueBtn",
        "greyed allFreeBtn"});

  game.skip(10 * HOUR);

  game.expect("allFreeBtn", "2X FREE");
  play({"click allFreeBtn", "until continueBtn"});
}

TEST_F(ShopScreens, SecondWindowOfSameBagShowsThatFreeOneIsGone) {
  game.login("veteran");
  const auto tile = make<RevampedShopTile>(BundleBook::lookup(FREE_BAG));
  tile->openPopup();
  tile->openPopup();

  play({"click oneSummon", "until continueBtn", "click continueBtn",
        "click RevampedGrabbagPopup/closeBtn", "gone RevampedGrabbagPopup#3"});

  game.expect("oneSummon", "5,000");
}

TEST_F(ShopScreens, ResourcesStayVisibleWhileAnotherWindowSlidesOut) {
  play({"login veteran", "click More", "click MoreInGameWindow/closeBtn"});

  DialogManager::purchaseCredits();

  EXPECT_TRUE(Shade::of(DialogManager::getLastDialog())->leavesTopClear());
}

TEST_F(ShopScreens, WindowIgnoresClicksWhileSlidingIn) {
  game.login("veteran");
  const auto tile = tileOf({});
  tile->openPopup();
  const Point buyButton = game.aim("oneSummon");
  DialogManager::clearDialogs();

  tile->openPopup();
  game.wait(100);
  game.click(buyButton);
  game.wait(2000);

  EXPECT_FALSE(game.has("RevampedDialogWindow"));  // would ask to confirm the purchase
}

TEST_F(ShopScreens, VipNoticeIgnoresClicksWhileFadingInAndClosesWithBackKey) {
  game.login("veteran");
  const auto notice = make<VIPIncreasePopup>(3, VIPIncreasePopup::ON_CLICK_ONLY);

  Util::fadeIn(notice, 0.5, 0.5);
  DialogManager::showDialog(notice);
  game.click(Point{400, 240});
  game.wait(2000);
  EXPECT_TRUE(game.has("VIPIncreasePopup"));

  EXPECT_TRUE(notice->doBack());
  EXPECT_FALSE(game.has("VIPIncreasePopup"));
}

TEST_F(ShopScreens, VipLevelAddsTenthToExperienceFromBattles) {
  game.login("veteran");
  const auto experienceAt = [this](int level) {
    localserver::Player& account = game.account("veteran");
    account.state()[CHARACTER_VIP_LEVEL] = level;
    return localserver::giveSpoils(game.server(), account, {.experience = 1000})
        .at(BATTLE_EXP)
        .get<int>();
  };

  EXPECT_EQ(experienceAt(3) - experienceAt(0), 1000 / 10);
}

TEST_F(ShopScreens, RevealShowsOnePrizeAfterAnotherAndThenSummary) {
  game.login("veteran");
  const auto reveal = make<Reveal>(currencies({1, 2, 4}), Reveal::CHEST_TYPE_REGULAR);
  DialogManager::showDialog(reveal);
  const double start = Loop::now();

  const struct {
    double time;  // milliseconds from the start; the chest opens by itself at 3000
    const char* shown;
  } steps[] = {{2900, "microText\"Click to receive loot!\""},
               {4900, "namePlate\"1,200 GOLD\""},
               {6900, "namePlate\"DIAMONDS\""},
               {8900, "namePlate\"EXPERIENCE\""},
               {10500, "ReceivedItemPlate\"1,200 Experience\""}};
  for (const auto& [time, shown] : steps) {
    game.wait(start + time - Loop::now());
    EXPECT_TRUE(game.has(shown)) << shown;
    EXPECT_EQ(game.has("continueBtn"), time > 9000) << shown;
    EXPECT_FALSE(game.has("MenuScreen"));
    game.key("F1");  // the back key must not close the page
  }

  EXPECT_FALSE(reveal->summonBtn());  // there is no offer to buy again
  play({"click continueBtn", "expect MenuScreen", "check"});
}

TEST_F(ShopScreens, StripKeepsScrollPositionWhenResized) {
  play({"login veteran", "click shopBtn", "click resourcesBtn", "wheel RowList -0.75", "wait 500"});

  game.setSize(900, 480);

  EXPECT_EQ(dynamic_cast<RowList&>(game.find("RowList")).scrollBar().scrollPosition(), 0.25);
}

TEST_F(ShopScreens, QuickClicksDoNotOpenPrizes) {
  game.login("veteran");

  const Ref<Reveal> several = openChest(currencies({1, 2, 4, 1, 2, 4}));
  game.click("skipBtn");
  expectClickableOnlyLater(*several, platesOf(*several).at(5)->bounds(nullptr).center());
  DialogManager::clearDialogs();

  const Ref<Reveal> one = openChest(currencies({1}));
  game.expect("placeholderItem");
  expectClickableOnlyLater(*one, one->bounds(nullptr).center());
}

TEST_F(ShopScreens, SkippedRevealDoesNotFlash) {
  game.login("veteran");
  const Ref<Reveal> reveal = openChest(currencies({1, 2}));

  game.click("skipBtn");
  game.wait(1000);

  EXPECT_EQ(reveal->child<Sprite>("light").count(), 1);  // only the placeholder
}

TEST_F(ShopScreens, SummaryGivesBadgesTheColorOfTheirPet) {
  game.login("veteran");
  Droskans::SAVE_STATE().setReducedAnimations(true);
  constexpr int aurorix = 36;  // a legendary pet
  const ItemList items{make<ItemData>(ItemBook::lookup(aurorix, ItemRef::ITEM_TYPE_PET)),
                       make<ItemData>(ItemBook::lookup(aurorix, ItemRef::ITEM_TYPE_SHARD))};

  DialogManager::showDialog(make<Reveal>(items));

  game.expect("ReceivedItemPlate#2", "Badge");
  EXPECT_EQ(game.find("ReceivedItemPlate#2/rarityBG").color(),
            game.find("ReceivedItemPlate#1/rarityBG").color());
}

TEST_F(ShopScreens, BuyAgainButtonWorksOnlyAfterFadingIn) {
  game.login("veteran");
  Droskans::SAVE_STATE().setReducedAnimations(true);
  std::vector<int> bought;
  const auto reveal =
      make<Reveal>(currencies({1, 2}), Reveal::CHEST_TYPE_CRYSTAL,
                   PurchasedOffer{.bundle = tileOf({"freeperday", 5, 2})->bundleRef(),
                                  .qty = 2,
                                  .buyAgain = [&](int qty) { bought.push_back(qty); }});
  DialogManager::showDialog(reveal);

  game.wait(1000);
  game.click(reveal->summonBtn()->bounds(nullptr).center());
  EXPECT_THAT(bought, IsEmpty());

  // Three of the ten bags are still free, and the others cost 10 each.
  play({"wait 500", "expect summonTxt 10X SUMMON", "expect summonBtn 70", "click summonBtn"});
  EXPECT_THAT(bought, ElementsAre(10));
}

TEST_F(ShopScreens, ReducedAnimationsSkipTheChest) {
  game.login("veteran");
  Droskans::SAVE_STATE().setReducedAnimations(true);

  DialogManager::showDialog(make<Reveal>(currencies({1, 2})));

  EXPECT_FALSE(game.has("skipBtn"));
  game.expect("ReceivedItemPlate#2");
  EXPECT_FALSE(game.has("crystal"));
}

TEST_F(ShopScreens, OnlyOutstandingPrizesGlow) {
  game.login("veteran");
  Droskans::SAVE_STATE().setReducedAnimations(true);
  constexpr int common = 1, epic = 33;  // pets of these grades
  const auto countGlowing = [](const std::vector<int>& pets) {
    ItemList items;
    for (int id : pets)
      items.push_back(make<ItemData>(ItemBook::lookup(id, ItemRef::ITEM_TYPE_PET)));
    const auto reveal = make<Reveal>(items);
    Sprite& plates = platesOf(*reveal);
    int glowing = 0;
    for (int i = 0; i < plates.count(); ++i)
      if (dynamic_cast<Sprite&>(*plates.at(i)).find("glow")) ++glowing;
    reveal->remove();
    return glowing;
  };

  EXPECT_EQ(countGlowing({epic}), 0);
  EXPECT_EQ(countGlowing({epic, epic}), 0);
  EXPECT_EQ(countGlowing({common, epic}), 1);
  EXPECT_EQ(countGlowing({epic, common, common, epic}), 2);
}

TEST_F(ShopScreens, BadgesOfBestPetGlow) {
  game.login("veteran");
  Droskans::SAVE_STATE().setReducedAnimations(true);
  constexpr int common = 1, epic = 33;  // pets of these grades
  const ItemList items{make<ItemData>(ItemBook::lookup(common, ItemRef::ITEM_TYPE_PET)),
                       make<ItemData>(ItemBook::lookup(epic, ItemRef::ITEM_TYPE_SHARD))};

  const auto reveal = make<Reveal>(items);

  Sprite& plates = platesOf(*reveal);
  EXPECT_FALSE(dynamic_cast<Sprite&>(*plates.at(0)).find("glow"));
  EXPECT_TRUE(dynamic_cast<Sprite&>(*plates.at(1)).find("glow"));
  reveal->remove();
}

TEST(RevealChests, FirstMatchingWordDecidesTypeOfChest) {
  EXPECT_EQ(Reveal::getChestType("dark RED chest"), Reveal::CHEST_TYPE_CRYSTAL);
  EXPECT_EQ(Reveal::getChestType("advanced chest"), Reveal::CHEST_TYPE_REGULAR);
  EXPECT_EQ(Reveal::getChestType("Advanced"), Reveal::CHEST_TYPE_ADVANCED);
  EXPECT_EQ(Reveal::getChestType("yellow"), Reveal::CHEST_TYPE_CRYSTAL_SUMMON);
  EXPECT_EQ(Reveal::getChestType(""), Reveal::CHEST_TYPE_CRYSTAL);
}

TEST_F(ShopScreens, VipWindowSkipsMissingLevels) {
  tellServer(R"(spoil VIPBook.xml <x><levels><level level="1" rubiesNeeded="10"/>)"
             R"(<level level="4" rubiesNeeded="90"/></levels></x>)");
  setVipLevel(2);
  tellServer("set veteran " + std::string(CHARACTER_VIP_EXPERIENCE) + " 45");
  game.login("veteran");

  DialogManager::showDialog(make<RevampedVIPWindow>());
  play({"expect RevampedVIPWindow VIP: 4 LOCKED!", "expect requiredRubiesTxt 45/90",
        "gone vipLevelArrowRight"});

  game.click("vipLevelArrowLeft");
  play({"expect RevampedVIPWindow VIP: 1 UNLOCKED!", "gone vipLevelArrowLeft"});
}

TEST_F(ShopScreens, VipWindowSaysThatHighestLevelIsReached) {
  game.login("veteran");
  player().setVipLevel(99);

  DialogManager::showDialog(make<RevampedVIPWindow>());

  play({"expect requiredRubiesTxt MAX VIP LEVEL REACHED", "gone vipLevelArrowRight"});
}

TEST_F(ShopScreens, VipLevelNoticeClosesByItselfOnlyIfAsked) {
  game.login("veteran");

  DialogManager::showDialog(make<VIPIncreasePopup>(3, VIPIncreasePopup::BY_ITSELF));
  play({"expect vipIncreaseTxt VIP 3", "wait 3300"});
  EXPECT_FALSE(DialogManager::hasPopup());

  DialogManager::showDialog(make<VIPIncreasePopup>(3, VIPIncreasePopup::ON_CLICK_ONLY));
  play({"expect vipIncreaseTxt VIP 3", "wait 3300"});
  EXPECT_TRUE(DialogManager::hasPopup());
  play({"click 5 5", "gone VIPIncreasePopup"});
}

TEST_F(ShopScreens, StarterPackCanBeBoughtOnPhoneAndItsBannersDisappear) {
  play({"restart platform=1", "login veteran"});  // an Android phone
  const int gold = player().gold();

  play({"click RevampedStarterPackBanner", "click buyBtn", "click VIPIncreasePopup",
        "click RevampedDialogWindow/closeBtn", "click skipBtn", "click continueBtn"});

  EXPECT_EQ(player().gold(), gold + 25000);
  play({"gone RevampedStarterPackWindow", "gone RevampedStarterPackBanner"});
  // The shop now advertises another offer, which therefore gets no tile in its section.
  const int sale = ShopBook::banners().front().bundleID;
  play({"click shopBtn", "expect SaleBanner " + BundleBook::lookup(sale)->name, "click summonsBtn",
        "gone bundle" + std::to_string(sale), "click resourcesBtn", "click bundle13", "check"});
}

TEST_F(ShopScreens, FreeBagReturnsEvenIfServersClockIsSlow) {
  play({"server clock 2026-12-10 23:59:00", "login veteran", "click shopBtn", "click summonsBtn"});
  takeFreeBag();
  play({"click RevampedGrabbagPopup/closeBtn", "expect bundle1/specialTxt Free in:"});

  ServerPlugin::setDate(ServerPlugin::getDate() + 3 * SECOND, "1.0");  // the game's clock is ahead
  game.wait(MINUTE + 10 * SECOND);

  game.expect("bundle1/specialTxt", "FREE BAG");
  takeFreeBag();
}

TEST_F(ShopScreens, BagIsFreeOnceEvenIfCountersFailAtMidnight) {
  play({"login veteran", "skip midnight -3000", "click shopBtn", "click summonsBtn",
        "click bundle1"});
  refuseNext(game.server(), BundleDALC::UPDATE_BUNDLES, ErrorCode::SERVER_MAINTENANCE);
  game.wait(9 * SECOND);
  dismiss("short break");

  play({"click oneSummon", "until continueBtn", "click continueBtn"});

  game.expect("oneSummon", "5,000");
}

TEST_F(ShopScreens, StarterPackLeavesUnusedSlotsEmpty) {
  game.server().data.put("StarterPackBook.xml",
                         R"(<x><starterPack id="1" name="Pack" hours="48"><pools>
      <pool id="even"><view/></pool><pool id="odd"><view/></pool></pools></starterPack></x>)");
  play({"restart", "login veteran"});

  game.click("RevampedStarterPackBanner");

  EXPECT_EQ(text("item0/nameTxt"), "");
  EXPECT_EQ(text("item4/nameTxt"), "");
}

TEST_F(ShopScreens, AchievementNoticeWaitsForPurchaseReveal) {
  game.login("veteran");
  DialogManager::purchaseSummons();
  play({"click bundle1", "expect oneSummon FREE", "wait 1000"});

  // The achievement is reached just before the answer to the purchase arrives.
  tellServer("lag 500");
  tellServer("did veteran defeat 12000");
  play({"click oneSummon", "until RevampedShopItemsRecievedPage", "wait 500"});
  game.gone("RevampedAchievementCompletePopup");

  play({"until continueBtn", "click continueBtn"});
  game.expect("RevampedAchievementCompletePopup");
}

TEST_F(ShopScreens, VipBadgeAppearsOnlyForVipItems) {
  game.login("veteran");
  BundleRef offer = *BundleBook::lookup(POUCH_OF_GOLD);
  const ItemLoot moreGoldForEverybody{.itemData = currencies({1}).front()};
  offer.itemsRef.items.push_back(moreGoldForEverybody);

  const auto tile = make<RevampedShopTile>(std::make_shared<const BundleRef>(offer));

  EXPECT_FALSE(tile->child("vipBadge").visible());
}

TEST_F(ShopScreens, ExpiredStarterPackClosesItsWindow) {
  play({"login veteran", "click RevampedStarterPackBanner",
        "expect RevampedStarterPackWindow Fernfox"});

  game.skip(48 * HOUR - 10 * SECOND);

  play({"until gone RevampedStarterPackWindow", "gone RevampedStarterPackBanner", "check"});
}

TEST_F(ShopScreens, AlchemyStoreWithoutSlotsIsComingSoon) {
  const std::string book = Files::read(Files::project("localserver/data/VariableBook.xml"));
  game.server().data.put("VariableBook.xml",
                         Util::fillIn(book, "<fusionDustShopSlots>6", "<fusionDustShopSlots>0"));
  play({"restart", "login veteran"});

  play({"click More", "click alchemyBtn"});

  dismiss("Coming soon");
  game.gone("RefreshStoreWindow");
}

TEST_F(ShopScreens, AlchemyStoreMarksBoughtItemAndExplainsRejectedRefresh) {
  game.login("veteran");
  RefreshStoreWindow::open();

  play({"click offer0", "click yesBtn", "click RevampedItemLootWindow/closeBtn"});
  game.expect("offer0", "SOLD OUT");

  refuseNext(game.server(), RefreshStoreDALC::DO_REFRESH_STORE_PURCHASE,
             ErrorCode::INSUFFICIENT_REFRESH_SHOP);
  play({"click GuildStoreRefreshButtonWrapper", "click yesBtn"});
  dismiss("enough Fusion Dust");
}

TEST_F(ShopScreens, FailedRestockShowsErrorAndOffersRetry) {
  play({"server clock 2026-12-10 23:59:00", "login veteran"});
  RefreshStoreWindow::open();
  play({"click offer0", "click yesBtn", "click RevampedItemLootWindow/closeBtn",
        "expect offer0 SOLD OUT"});

  refuseNext(game.server(), RefreshStoreDALC::GET_REFRESH_STORE,
             ErrorCode::PASSWORD_OR_USERNAME_INCORRECT);
  play({"until RevampedDialogWindow", "click RevampedDialogWindow/closeBtn", "expect unreadTxt",
        "greyed GuildStoreRefreshButtonWrapper"});

  game.click("retryBtn");
  play({"expect offer0", "gone offer0\"SOLD OUT\"", "expect countdownTxt Resets in:", "check"});
}

TEST_F(ShopScreens, AlchemyStoreOpensOnlyOnce) {
  game.login("veteran");
  RefreshStoreWindow::open();
  game.expect("offer0");

  RefreshStoreWindow::open();
  game.expect("offer0");

  // If it had opened twice, another window would be left.
  play({"click RefreshStoreWindow/closeBtn", "gone RefreshStoreWindow"});
}

TEST_F(ShopScreens, AlchemyStoreUpdatesBalance) {
  game.login("veteran");
  RefreshStoreWindow::open();
  game.expect("balanceTxt", "800");

  player().addItem(make<ItemData>(CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST), 5));

  game.expect("balanceTxt", "805");
}

TEST_F(ShopScreens, AlchemyOfferReplacedAtMidnightCannotBeBought) {
  play({"server clock 2026-12-10 23:59:00", "login veteran"});
  RefreshStoreWindow::open();
  play({"click offer0", "expect yesBtn"});

  game.wait(MINUTE + 2 * SECOND);
  game.click("yesBtn");

  dismiss("isn't available");
  play({"click offer0", "expect yesBtn"});  // the new offer can be bought
}

TEST_F(ShopScreens, SingleRewardCanBeClaimedOrUsed) {
  game.login("veteran");
  const auto showReward = [](int id, int type) {
    ItemLoot loot;
    loot.itemData = make<ItemData>(ItemBook::lookup(id, type));
    DialogManager::showDialog(make<ShopRewardSingleWindow>(loot));
  };

  showReward(36, ItemRef::ITEM_TYPE_PET);
  play({"expect titleTxt Pet Purchased", "expect charMaxLevelTxt Max Lvl:", "gone useBtn", "check",
        "click claimBtn", "gone ShopRewardSingleWindow"});

  showReward(1, ItemRef::ITEM_TYPE_TIMED_MODIFIER);
  play({"gone claimBtn", "click useBtn", "click yesBtn", "gone ShopRewardSingleWindow"});
}
