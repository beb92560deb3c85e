#include <gmock/gmock.h>

#include "Droskans.h"
#include "es/EsConstants.h"
#include "localserver/game/Battles.h"
#include "model/bundles/BundleBook.h"
#include "model/bundles/BundleChecker.h"
#include "model/bundles/Bundles.h"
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

namespace {

using Reveal = RevampedShopItemsRecievedPage;

struct ShopScreens : PlayTest {
  ShopScreens() { play({"server clock 2026-12-10 12:00:00"}); }

  // Returns the tile of a made-up bundle that costs 10 diamonds and has been bought `bought` times.
  Ref<RevampedShopTile> tileOf(const std::string& limit, int allowed, int bought,
                               const std::string& cost = R"(name="Diamonds" qty="10")") {
    pugi::xml_document xml;
    xml.load_string((R"(<bundle id="99" name="Bag" type="grabbag"><limit type=")" + limit +
                     R"(" repeat="7"><vip level="0"><limit num=")" + std::to_string(allowed) +
                     R"("/></vip></limit><cost )" + cost +
                     R"(/><items><item type="pet" id="1" perc="1"/>
                        <item type="material" id="1" perc="5" showInShop="false"/></items></bundle>)")
                        .c_str());
    player().bundles()->updateFromEsob(
        ServerObject().setInteger("bun01", 99).setInteger("bun02", bought));
    const auto tile = make<RevampedShopTile>(
        std::make_shared<const BundleRef>(BundleRef::fromXML(xml.first_child())));
    tile->loadAssets();
    return tile;
  }

  static ItemList currencies(std::initializer_list<int> ids) {
    ItemList items;
    for (int id : ids)
      items.push_back(make<ItemData>(ItemBook::lookup(id, ItemRef::ITEM_TYPE_CURRENCY), 1200));
    return items;
  }
};

}  // namespace

TEST_F(ShopScreens, TileShowsRemainingPurchases) {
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
  for (const auto& each : cases)
    EXPECT_EQ(tileOf(each.limit, each.allowed, each.bought)->specialText(), each.text);
}

TEST_F(ShopScreens, SummonButtonsFollowLimit) {
  game.login("veteran");
  const struct {
    const char* limit;
    int left;
    const char *one, *ten, *label, *allFree;  // null if hidden
  } cases[] = {{"none", 0, "10", "100", "x10 SUMMON", nullptr},
               {"freeperday", 1, "FREE", "90", "x9 SUMMON + 1 FREE", nullptr},
               {"freeperday", 3, "FREE", "70", "x7 SUMMON + 3 FREE", "3X FREE"},
               {"freeperday", 12, "FREE", "FREE", "x10 SUMMON", "12X FREE"},
               {"days", 4, "10", "40", "x4 SUMMON", nullptr},
               {"days", 9999, "10", "100", "x10 SUMMON", nullptr},
               {"days", 1, "10", nullptr, nullptr, nullptr}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.limit + std::to_string(each.left));
    tileOf(each.limit, each.left, 0)->openPopup();
    for (const auto& [name, text] : {std::pair("oneSummon", each.one),
                                     {"tenSummon", each.ten},
                                     {"tenLabel", each.label},
                                     {"allFreeBtn", each.allFree}})
      text ? game.expect(name, text) : game.gone(name);
    game.expect("dropRateTxt", "%16.6");  // includes the weight of the hidden prize
    DialogManager::clearDialogs();
  }
  // Bags sold for real money can't be free, because the platform's store always charges for them.
  for (const char* limit : {"none", "freeperday"}) {
    tileOf(limit, 1, 0, R"(productID="bag" price="1.99")")->openPopup();
    game.expect("oneSummon", "$1.99");
    game.gone("tenSummon");
    DialogManager::clearDialogs();
  }
}

TEST_F(ShopScreens, PurchaseCountsOnceEvenAfterClosingPopup) {
  game.login("veteran");
  const int gold = player().gold(), diamonds = player().credits();
  make<RevampedShopTile>(BundleBook::lookup(11))->openPopup();  // 5,000 gold for 40 diamonds
  play({"click buyBtn", "click noBtn", "click buyBtn", "server refuse 124", "click yesBtn",
        "click RevampedDialogWindow\"sold out\"/closeBtn"});
  EXPECT_EQ(player().credits(), diamonds);

  game.click("buyBtn");
  game.aim("yesBtn");
  game.find("yesBtn").dispatch(event::click);
  DialogManager::clearDialogs();  // before the answer arrives
  game.wait(500);
  EXPECT_EQ(player().gold(), gold + 5000);
  EXPECT_EQ(player().credits(), diamonds - 40);
  EXPECT_FALSE(DialogManager::hasPopup());
}

TEST_F(ShopScreens, PopupUpdatesWithVipLevel) {
  play({"login veteran", "click shopBtn"});
  // The purchase raises the VIP level, which adds diamonds to later purchases.
  play({"click rubiesBtn", "click bundle41", "gone BundleItemTile#2", "click buyBtn",
        "click RevampedDialogWindow/closeBtn", "until summonTxt HANDFUL OF DIAMONDS",
        "click continueBtn", "click VIPIncreasePopup", "expect BundleItemTile#2 x2"});
}

TEST_F(ShopScreens, VipPointsForDiamondsCountImmediately) {
  game.login("veteran");
  const int level = player().vipLevel();
  pugi::xml_node bundle =
      game.server().data.root("BundleBook.xml").find_child_by_attribute("id", "11");
  bundle.append_attribute("vipExp") = 9000;
  make<RevampedShopTile>(BundleBook::lookup(11))->openPopup();
  play({"click buyBtn", "click yesBtn", "until continueBtn"});
  EXPECT_GT(player().vipLevel(), level);
}

TEST_F(ShopScreens, HugeAmountsFit) {
  game.login("veteran");
  for (int offer : {13, 34})  // the second has a countdown beside its amount
    BundleBook::lookup(offer)->getItemDataForDisplayItem()->setQty(250'000'000);
  play({"click shopBtn", "click bundlesBtn", "expect bundle34/qtyTxt x250,000,000"});
  const auto box = [this](const char* path) { return game.find(path).bounds(nullptr); };
  EXPECT_TRUE(box("bundle34/qtyTxt").intersection(box("bundle34/StopWatchCounter")).empty());
  play({"click resourcesBtn", "click bundle13", "expect BundleItemTile x250,000,000", "check"});
}

TEST_F(ShopScreens, FreeBagReturnsAtMidnight) {
  play({"server clock 2026-12-10 23:58:00", "login veteran"});
  DialogManager::purchaseSummons();
  play({"click bundle1", "click oneSummon", "until continueBtn", "click continueBtn",
        "click RevampedGrabbagPopup/closeBtn"});
  DialogManager::purchaseSummons();
  game.expect("bundle1", "Free in:");
  play({"wait 125000", "expect bundle1 1 FREE BAG", "expect bundle1/costTxt FREE"});
}

TEST_F(ShopScreens, FreeBagReturnsAfterSleepingPastMidnight) {
  play({"server clock 2026-12-10 20:00:00", "login veteran"});
  DialogManager::purchaseSummons();
  play({"click bundle1", "click oneSummon", "until continueBtn", "click continueBtn",
        "expect oneSummon 5,000"});
  ASSERT_FALSE(BundleChecker::isFreeBagAvailable());
  play({"skip 36000000", "expect oneSummon FREE"});
  EXPECT_TRUE(BundleChecker::isFreeBagAvailable());
}

TEST_F(ShopScreens, ButtonForAllFreeBagsWorksAgainAfterMidnight) {
  play({"server clock 2026-12-10 20:00:00", "server set veteran cha63 4", "login veteran"});
  DialogManager::purchaseSummons();
  play({"click bundle1", "click allFreeBtn", "until continueBtn", "click continueBtn",
        "greyed allFreeBtn"});

  play({"skip 36000000", "expect allFreeBtn 2X FREE"});

  play({"click allFreeBtn", "until continueBtn"});
}

TEST_F(ShopScreens, BagIsFreeInOnlyOneWindow) {
  game.login("veteran");
  const auto tile = make<RevampedShopTile>(BundleBook::lookup(1));
  for (int window = 0; window < 2; ++window) tile->openPopup();
  play({"click oneSummon", "until continueBtn", "click continueBtn",
        "click RevampedGrabbagPopup/closeBtn", "gone RevampedGrabbagPopup#3",
        "expect oneSummon 5,000"});
}

TEST_F(ShopScreens, ResourcesStayVisibleWhileAnotherWindowSlidesOut) {
  play({"login veteran", "click More", "click MoreInGameWindow/closeBtn"});
  DialogManager::purchaseCredits();
  EXPECT_TRUE(Shade::of(DialogManager::getLastDialog())->leavesTopClear());
}

TEST_F(ShopScreens, WindowIgnoresClicksWhileSlidingIn) {
  game.login("veteran");
  const auto tile = tileOf("none", 0, 0);
  tile->openPopup();
  const Point button = game.aim("oneSummon");
  DialogManager::clearDialogs();
  tile->openPopup();
  game.wait(100);
  game.click(button);
  const auto message = make<VIPIncreasePopup>(3, false);
  Util::fadeIn(message, 0.5, 0.5);
  DialogManager::showDialog(message);
  game.click(button);
  game.wait(2000);
  EXPECT_FALSE(game.has("RevampedDialogWindow"));
  EXPECT_TRUE(game.has("VIPIncreasePopup"));
  EXPECT_TRUE(message->doBack());
  EXPECT_FALSE(game.has("VIPIncreasePopup"));
}

TEST_F(ShopScreens, VipLevelGrantsPromisedBonus) {
  game.login("veteran");
  localserver::Player& account = game.account("veteran");
  const auto experienceAt = [&](int level) {
    account.state()["cha63"] = level;
    return localserver::giveSpoils(game.server(), account, {.experience = 1000})
        .at(EsConstants::BATTLE_EXP)
        .get<int>();
  };
  EXPECT_EQ(experienceAt(3) - experienceAt(0), 100);
}

TEST_F(ShopScreens, RevealShowsPrizesOnSchedule) {
  game.login("veteran");
  const auto reveal = make<Reveal>(nullptr, currencies({1, 2, 4}), 1, Reveal::CHEST_TYPE_REGULAR);
  DialogManager::showDialog(reveal);
  const struct {
    double until;  // milliseconds from the start; the chest opens by itself at 3000
    const char* shown;
  } steps[] = {{2900, "microText\"Click to receive loot!\""},
               {4900, "namePlate\"1,200 GOLD\""},
               {6900, "namePlate\"DIAMONDS\""},
               {8900, "namePlate\"EXPERIENCE\""},
               {10500, "ReceivedItemPlate\"1,200 Experience\""}};
  const double start = Loop::now();
  for (const auto& step : steps) {
    game.wait(start + step.until - Loop::now());
    EXPECT_TRUE(game.has(step.shown)) << step.shown;
    EXPECT_EQ(game.has("continueBtn"), step.until > 9000);
    EXPECT_FALSE(game.has("MenuScreen"));
    game.key("F1");
  }
  EXPECT_FALSE(reveal->summonBtn());
  play({"click continueBtn", "expect MenuScreen", "check"});
}

TEST_F(ShopScreens, StripKeepsScrollPositionWhenResized) {
  play({"login veteran", "click shopBtn", "click resourcesBtn", "wheel RowList -0.75", "wait 500",
        "size 900 480"});
  EXPECT_EQ(dynamic_cast<RowList&>(game.find("RowList")).scrollBar().scrollPosition(), 0.25);
}

TEST_F(ShopScreens, PrizesIgnoreQuickClicksAndAreNotCoveredByFlash) {
  game.login("veteran");
  const auto reveal = [&](const ItemList& items) {
    const auto page = make<Reveal>(nullptr, items, 1, Reveal::CHEST_TYPE_REGULAR);
    DialogManager::showDialog(page);
    game.click("crystal");
    return page;
  };
  const auto opensOnlyLater = [&](const Ref<Reveal>& page, Point prize) {
    game.click(prize);
    EXPECT_EQ(DialogManager::getLastDialog(), page);
    game.wait(2500);
    game.click(prize);
    EXPECT_NE(DialogManager::getLastDialog(), page);
    DialogManager::clearDialogs();
  };
  const Ref<Reveal> many = reveal(currencies({1, 2, 4, 1, 2, 4}));
  game.click("skipBtn");
  const auto& plates = dynamic_cast<Sprite&>(*many->child<Sprite>("placeholderSummary").at(0));
  opensOnlyLater(many, plates.at(5)->bounds(nullptr).center());

  const Ref<Reveal> one = reveal(currencies({1}));
  game.expect("placeholderItem");
  opensOnlyLater(one, one->bounds(nullptr).center());

  const Ref<Reveal> skipped = reveal(currencies({1, 2}));
  game.click("skipBtn");
  game.wait(1000);
  EXPECT_EQ(skipped->child<Sprite>("light").count(), 1);  // only the placeholder
}

TEST_F(ShopScreens, SummaryGivesBadgesTheColorOfTheirPet) {
  game.login("veteran");
  Droskans::SAVE_STATE().setReducedAnimations(true);
  constexpr int aurorix = 36;  // a legendary pet
  const ItemList items{make<ItemData>(ItemBook::lookup(aurorix, ItemRef::ITEM_TYPE_PET)),
                       make<ItemData>(ItemBook::lookup(aurorix, ItemRef::ITEM_TYPE_SHARD))};

  DialogManager::showDialog(make<Reveal>(nullptr, items, 1, Reveal::CHEST_TYPE_CRYSTAL));

  game.expect("ReceivedItemPlate#2", "Badge");
  EXPECT_EQ(game.find("ReceivedItemPlate#2/rarityBG").color(),
            game.find("ReceivedItemPlate#1/rarityBG").color());
}

TEST_F(ShopScreens, BuyAgainButtonWorksOnlyAfterFadingIn) {
  game.login("veteran");
  Droskans::SAVE_STATE().setReducedAnimations(true);
  std::vector<int> asked;
  const auto reveal =
      make<Reveal>(tileOf("freeperday", 5, 2)->bundleRef(), currencies({1, 2}), 2,
                   Reveal::CHEST_TYPE_CRYSTAL, [&](int qty) { asked.push_back(qty); });
  DialogManager::showDialog(reveal);
  EXPECT_FALSE(game.has("skipBtn"));
  game.wait(1000);
  EXPECT_FALSE(game.has("crystal"));
  game.click(reveal->summonBtn()->bounds(nullptr).center());
  EXPECT_THAT(asked, testing::IsEmpty());
  play({"wait 500", "expect summonTxt 10X SUMMON", "expect summonBtn 70", "click summonBtn"});
  EXPECT_THAT(asked, testing::ElementsAre(10));
}

TEST_F(ShopScreens, OnlyOutstandingPrizesGlow) {
  game.login("veteran");
  Droskans::SAVE_STATE().setReducedAnimations(true);
  constexpr int common = 1, epic = 33;
  for (const auto& [pets, glowing] :
       std::vector<std::pair<std::vector<int>, int>>{{{epic}, 0},
                                                     {{epic, epic}, 0},
                                                     {{common, epic}, 1},
                                                     {{epic, common, common, epic}, 2}}) {
    ItemList items;
    for (int id : pets)
      items.push_back(make<ItemData>(ItemBook::lookup(id, ItemRef::ITEM_TYPE_PET), 1));
    const auto reveal = make<Reveal>(nullptr, items, 1);
    const auto& plates = dynamic_cast<Sprite&>(*reveal->child<Sprite>("placeholderSummary").at(0));
    int found = 0;
    for (int i = 0; i < plates.count(); ++i)
      found += dynamic_cast<Sprite&>(*plates.at(i)).find("glow") != nullptr;
    EXPECT_EQ(found, glowing) << testing::PrintToString(pets);
    reveal->remove();
  }
}

TEST(RevealChests, ChestTypeFollowsFirstMatchingWord) {
  for (const auto& [text, type] : {std::pair("dark RED chest", Reveal::CHEST_TYPE_CRYSTAL),
                                   {"advanced chest", Reveal::CHEST_TYPE_REGULAR},
                                   {"Advanced", Reveal::CHEST_TYPE_ADVANCED},
                                   {"yellow", Reveal::CHEST_TYPE_CRYSTAL_SUMMON},
                                   {"", Reveal::CHEST_TYPE_CRYSTAL}})
    EXPECT_EQ(Reveal::getChestType(text), type) << text;
}

TEST_F(ShopScreens, VipWindowSkipsMissingLevels) {
  play({R"(server spoil VIPBook.xml <x><levels><level level="1" rubiesNeeded="10"/>)"
        R"(<level level="4" rubiesNeeded="90"/></levels></x>)",
        "server set veteran cha63 2", "server set veteran cha62 45", "login veteran"});
  DialogManager::showDialog(make<RevampedVIPWindow>());
  play({"expect RevampedVIPWindow VIP: 4 LOCKED!", "expect requiredRubiesTxt 45/90",
        "gone vipLevelArrowRight", "click vipLevelArrowLeft",
        "expect RevampedVIPWindow VIP: 1 UNLOCKED!", "gone vipLevelArrowLeft"});
  DialogManager::clearDialogs();
  player().setVipLevel(7);
  DialogManager::showDialog(make<RevampedVIPWindow>());
  play({"expect requiredRubiesTxt MAX VIP LEVEL REACHED", "gone vipLevelArrowRight"});
}

TEST_F(ShopScreens, VipLevelNoticeStaysUnlessSetToClose) {
  game.login("veteran");
  for (bool autoClose : {true, false}) {
    DialogManager::showDialog(make<VIPIncreasePopup>(3, autoClose));
    play({"expect vipIncreaseTxt VIP 3", "wait 3300"});
    EXPECT_EQ(DialogManager::hasPopup(), !autoClose);
  }
  play({"click 5 5", "gone VIPIncreasePopup"});
}

TEST_F(ShopScreens, StarterPackCanBeBoughtOnPhoneAndItsBannersDisappear) {
  play({"restart platform=1", "login veteran"});
  const int gold = player().gold();
  const int sale = ShopBook::banners().front().bundleID;
  play({"click RevampedStarterPackBanner", "click buyBtn", "click VIPIncreasePopup",
        "click RevampedDialogWindow/closeBtn", "click skipBtn", "click continueBtn",
        "gone RevampedStarterPackWindow", "gone RevampedStarterPackBanner", "click shopBtn",
        "expect SaleBanner " + BundleBook::lookup(sale)->name, "click summonsBtn",
        "gone bundle" + std::to_string(sale), "click resourcesBtn", "click bundle13", "check"});
  EXPECT_EQ(player().gold(), gold + 25000);
}

TEST_F(ShopScreens, FreeBagReturnsDespiteClockDifference) {
  play({"server clock 2026-12-10 23:59:00", "login veteran", "click shopBtn", "click summonsBtn",
        "click bundle1", "click oneSummon", "until continueBtn", "wait 1500", "click continueBtn",
        "click RevampedGrabbagPopup/closeBtn", "expect bundle1/specialTxt Free in:"});
  ServerPlugin::setDate(ServerPlugin::getDate() + 3000, "1.0");
  play({"wait 70000", "expect bundle1/specialTxt FREE BAG", "click bundle1", "click oneSummon",
        "until continueBtn", "click continueBtn"});
}

TEST_F(ShopScreens, BagIsFreeOnceEvenIfCountersFailAtMidnight) {
  play({"login veteran", "skip midnight -3000", "click shopBtn", "click summonsBtn",
        "click bundle1", "server refuse 151 19 1", "wait 9000"});
  dismiss("short break");
  play({"click oneSummon", "until continueBtn", "wait 1500", "click continueBtn", "wait 1500",
        "expect oneSummon 5,000"});
}

TEST_F(ShopScreens, StarterPackShowsOnlyItsContents) {
  game.server().data.put("StarterPackBook.xml",
                         R"(<x><starterPack id="1" name="Pack" hours="48"><pools>
      <pool id="even"><view/></pool><pool id="odd"><view/></pool></pools></starterPack></x>)");
  play({"restart", "login veteran", "click RevampedStarterPackBanner"});
  for (const char* card : {"item0", "item4"})
    EXPECT_EQ(dynamic_cast<TextField&>(game.find(std::string(card) + "/nameTxt")).text(), "");
}

TEST_F(ShopScreens, AchievementNoticeWaitsForPurchaseReveal) {
  game.login("veteran");
  DialogManager::purchaseSummons();
  play({"click bundle1", "expect oneSummon FREE", "wait 1000", "server lag 500",
        "server did veteran defeat 12000", "click oneSummon", "until RevampedShopItemsRecievedPage",
        "wait 500", "gone RevampedAchievementCompletePopup", "until continueBtn",
        "click continueBtn", "expect RevampedAchievementCompletePopup"});
}

TEST_F(ShopScreens, VipBadgeAppearsOnlyForVipItems) {
  game.login("veteran");
  BundleRef offer = *BundleBook::lookup(11);  // sells gold
  offer.itemsRef.items.push_back({.itemData = currencies({1}).front()});
  const auto tile = make<RevampedShopTile>(std::make_shared<const BundleRef>(offer));
  EXPECT_FALSE(tile->child("vipBadge").visible());
}

TEST_F(ShopScreens, ExpiredStarterPackClosesItsWindow) {
  play({"login veteran", "click RevampedStarterPackBanner",
        "expect RevampedStarterPackWindow Fernfox", "skip 172790000",
        "until gone RevampedStarterPackWindow", "gone RevampedStarterPackBanner", "check"});
}

TEST_F(ShopScreens, AlchemyStoreWithoutSlotsIsComingSoon) {
  const std::string book = Files::read(Files::project("localserver/data/VariableBook.xml"));
  game.server().data.put("VariableBook.xml",
                         Util::fillIn(book, "<fusionDustShopSlots>6", "<fusionDustShopSlots>0"));
  play({"restart", "login veteran", "click More", "click alchemyBtn"});
  dismiss("Coming soon");
  play({"gone RefreshStoreWindow"});
}

TEST_F(ShopScreens, FailedRestockShowsErrorAndOffersRetry) {
  play({"server clock 2026-12-10 23:59:00", "login veteran"});
  RefreshStoreWindow::open();
  play({"click offer0", "click yesBtn", "click RevampedItemLootWindow/closeBtn",
        "expect offer0 SOLD OUT", "server refuse 161 24 2", "click GuildStoreRefreshButtonWrapper",
        "click yesBtn", "click RevampedDialogWindow\"enough Fusion Dust\"/closeBtn",
        "server refuse 1 24 1", "until RevampedDialogWindow", "click RevampedDialogWindow/closeBtn",
        "expect unreadTxt", "greyed GuildStoreRefreshButtonWrapper", "click retryBtn",
        "expect offer0", "gone offer0\"SOLD OUT\"", "expect countdownTxt Resets in:", "check"});
}

TEST_F(ShopScreens, AlchemyStoreOpensOnlyOnce) {
  game.login("veteran");
  for (int time = 0; time < 2; ++time) {
    RefreshStoreWindow::open();
    game.expect("offer0");
  }
  player().addItem(make<ItemData>(CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST), 5));
  play({"expect balanceTxt 805", "click RefreshStoreWindow/closeBtn", "gone RefreshStoreWindow"});
}

TEST_F(ShopScreens, AlchemyOfferReplacedAtMidnightCannotBeBought) {
  play({"server clock 2026-12-10 23:59:00", "login veteran"});
  RefreshStoreWindow::open();
  play({"click offer0", "expect yesBtn", "wait 62000", "click yesBtn"});
  dismiss("isn't available");
  play({"click offer0", "expect yesBtn"});
}

TEST_F(ShopScreens, SingleRewardCanBeClaimedOrUsed) {
  game.login("veteran");
  const auto show = [](int id, int type) {
    ItemLoot loot;
    loot.itemData = make<ItemData>(ItemBook::lookup(id, type));
    DialogManager::showDialog(make<ShopRewardSingleWindow>(loot));
  };
  show(36, ItemRef::ITEM_TYPE_PET);
  play({"expect titleTxt Pet Purchased", "expect charMaxLevelTxt Max Lvl:", "gone useBtn", "check",
        "click claimBtn", "gone ShopRewardSingleWindow"});
  show(1, ItemRef::ITEM_TYPE_TIMED_MODIFIER);
  play({"gone claimBtn", "click useBtn", "click yesBtn", "gone ShopRewardSingleWindow"});
}
