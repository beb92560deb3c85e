#include <gmock/gmock.h>

#include "Droskans.h"
#include "dalcs/BundleDALC.h"
#include "dalcs/RefreshStoreDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Battles.h"
#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/bundles/BundleChecker.h"
#include "model/bundles/Bundles.h"
#include "model/error/ErrorCode.h"
#include "model/item/ItemBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/shop/ShopBook.h"
#include "model/starterPack/StarterPacks.h"
#include "model/utility/SaveState.h"
#include "model/vip/VIPBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Loop.h"
#include "runtime/storage/Files.h"
#include "tests/PlayTest.h"
#include "tests/SharedGame.h"
#include "tests/SharedServer.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/Shade.h"
#include "ui/menu/MenuScreen.h"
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

namespace {

using Reveal = RevampedShopItemsRecievedPage;

constexpr double SECOND = 1000, MINUTE = 60 * SECOND, HOUR = 60 * MINUTE;  // in milliseconds

constexpr const char* PRICE_OF_NEXT_BAG = "5,000";  // after the free one

// Some VIP notices close by themselves. They are gone after this time.
constexpr double TIME_OF_NOTICE = 3300;

// Offers in localserver/data/BundleBook.xml.
constexpr int FREE_BAG = 1;              // one free summon a day, then 5,000 gold each
constexpr int POUCH_OF_GOLD = 11;        // 5,000 gold for 40 diamonds
constexpr int ENERGY_REFILL = 13;        // shows a quantity on its tile
constexpr int SUNDAY_FEAST = 32;         // can be bought once a week
constexpr int WINTER_PARCEL = 34;        // also shows the time that is left
constexpr int HANDFUL_OF_DIAMONDS = 41;  // costs real money, and has extra items for VIP levels

constexpr int GOLD = CurrencyRef::CURRENCY_GOLD, DIAMONDS = CurrencyRef::CURRENCY_CREDITS;

// Pets, named after their grades.
constexpr int COMMON = 1, EPIC = 33, LEGENDARY = 36;

Ref<ItemData> pet(int id) { return make<ItemData>(ItemBook::lookup(id, ItemRef::ITEM_TYPE_PET)); }
Ref<ItemData> badgeOf(int pet) {
  return make<ItemData>(ItemBook::lookup(pet, ItemRef::ITEM_TYPE_SHARD));
}
// Returns 1,200 of each of these currencies.
ItemList currencies(std::initializer_list<int> ids) {
  ItemList items;
  for (int id : ids)
    items.push_back(make<ItemData>(ItemBook::lookup(id, ItemRef::ITEM_TYPE_CURRENCY), 1200));
  return items;
}

// Returns the name of an offer's tile.
std::string tile(int bundleID) { return "bundle" + std::to_string(bundleID); }

void openOffer(int bundleID) { make<RevampedShopTile>(BundleBook::lookup(bundleID))->openPopup(); }

// Opens the Market as a window.
void openMarket() { DialogManager::purchaseSpecials(); }

void openAlchemyStore() { RefreshStoreWindow::open(); }

// A bag that can be bought `allowed` times a week, and was bought `bought` times.
struct Bag {
  std::string limit = "none";  // a type of limit, as in the catalogue
  int allowed = 0, bought = 0;
  std::string cost = "name='Diamonds' qty='10'";
};

// Returns the tile of a bag with two prizes. The hidden one is five times as likely.
Ref<RevampedShopTile> tileOf(const Bag& bag) {
  constexpr int id = 99;
  const std::string limit = "<limit type='" + bag.limit +
                            "' repeat='7'><vip level='0'><limit num='" +
                            std::to_string(bag.allowed) + "'/></vip></limit>";
  const std::string prizes =
      "<items><item type='pet' id='1' perc='1'/>"
      "<item type='material' id='1' perc='5' showInShop='false'/></items>";
  pugi::xml_document xml;
  xml.load_string(("<bundle id='99' name='Bag' type='grabbag'>" + limit + "<cost " + bag.cost +
                   "/>" + prizes + "</bundle>")
                      .c_str());
  player().bundles()->updateFromEsob(
      ServerObject().setInteger(BUNDLE_ID, id).setInteger(BUNDLE_NUM_USED, bag.bought));

  const auto tile = make<RevampedShopTile>(
      std::make_shared<const BundleRef>(BundleRef::fromXML(xml.first_child())));
  tile->loadAssets();
  return tile;
}

// Returns the plates in the summary of a reveal.
Sprite& platesOf(const Reveal& page) {
  return dynamic_cast<Sprite&>(*page.child<Sprite>("placeholderSummary").at(0));
}

// Tests that only look at windows. They share one game, in which the veteran is logged in.
struct ShopWindows : SharedGame {
  void TearDown() override {
    DialogManager::clearDialogs();
    MenuScreen::current()->setPage(Page::PAGE_HOME);
    game->setSize(800, 480);
    Droskans::SAVE_STATE().setReducedAnimations(false);
    player().setVipLevel(vipLevel_);
  }

  // Returns the experience that a player with this VIP level gets in a battle.
  static int experienceAt(int vipLevel) {
    localserver::Player& account = game->account("veteran");
    account.state()[CHARACTER_VIP_LEVEL] = vipLevel;
    const localserver::Spoils spoils{.experience = 1000};
    return localserver::giveSpoils(game->server(), account, spoils).at(BATTLE_EXP).get<int>();
  }
  static bool hasVipBadge(int bundleID) {
    return make<RevampedShopTile>(BundleBook::lookup(bundleID))->child("vipBadge").visible();
  }
  static double scrollPosition() {
    return dynamic_cast<RowList&>(game->find("RowList")).scrollBar().scrollPosition();
  }
  // Lets the Market advertise a bundle instead of a starter pack, and returns the bundle's id.
  static int advertiseBundle() {
    const int pack = player().starterPacks()->getNewestData()->id;
    player().starterPacks()->getPack(pack)->status = StarterPackData::PACK_REDEEMED;
    return ShopBook::banners().front().bundleID;
  }

  // Lets reveals start with their summary.
  static void skipAnimations() { Droskans::SAVE_STATE().setReducedAnimations(true); }

  // Opens the window that sells this bag, instead of the previous one.
  static void openBag(const Bag& bag) {
    DialogManager::clearDialogs();
    tileOf(bag)->openPopup();
  }

  // Shows what is in a chest, and opens it.
  static Ref<Reveal> openChest(const ItemList& items) {
    const auto page = make<Reveal>(items, Reveal::CHEST_TYPE_REGULAR);
    DialogManager::showDialog(page);
    game->click("crystal");
    return page;
  }

  // Shows the prizes of two bags, and a button to buy more of them.
  static Ref<Reveal> revealBags(const Bag& bag, const std::function<void(int)>& buyAgain) {
    skipAnimations();
    const PurchasedOffer offer{.bundle = tileOf(bag)->bundleRef(), .qty = 2, .buyAgain = buyAgain};
    const auto page = make<Reveal>(currencies({GOLD, DIAMONDS}), Reveal::CHEST_TYPE_CRYSTAL, offer);
    DialogManager::showDialog(page);
    return page;
  }

  // True if the details of a prize are open in front of the reveal.
  static bool showsDetails(const Reveal& reveal) {
    return DialogManager::getLastDialog() != &reveal;
  }

  // Returns for each item whether its plate glows in the summary.
  static std::vector<bool> glowInSummary(const ItemList& items) {
    skipAnimations();
    const auto reveal = make<Reveal>(items);
    const Sprite& plates = platesOf(*reveal);
    std::vector<bool> glow;
    for (int i = 0; i < plates.count(); ++i)
      glow.push_back(dynamic_cast<Sprite&>(*plates.at(i)).find("glow") != nullptr);
    reveal->remove();
    return glow;
  }

 private:
  const int vipLevel_ = player().vipLevel();
};

// Tests that buy something or need a certain date. The game starts again for each of them.
struct ShopScreens : SharedServer {
  // The date decides which offers are on sale.
  ShopScreens() { tellServer("clock 2026-12-10 12:00:00"); }

  void setVipLevel(int level) {
    tellServer("set veteran " + std::string(CHARACTER_VIP_LEVEL) + " " + std::to_string(level));
  }

  // Opens the Market as a page, and one of its sections.
  void openSection(const std::string& button) {
    game.click("shopBtn");
    game.click(button);
  }

  void buyForDiamonds() {
    game.click("buyBtn");
    game.click("yesBtn");
  }

  // Buys a card that contains nothing to reveal. Only a message confirms the purchase.
  void buyEmptyCard(int bundleID) {
    tellServer("silence on");  // the server's own cards always contain something
    buyForDiamonds();
    push(BundleDALC::BUY_ITEM,
         {{ITEM_LIST, localserver::Json::array()}, {BUNDLE_ID, bundleID}, {BUNDLE_NUM_USED, 1}});
    game.click("RevampedDialogWindow/closeBtn");
  }

  // Buys diamonds for real money, which raises the player's VIP level.
  void buyDiamondsForMoney() {
    game.click("buyBtn");
    game.click("RevampedDialogWindow/closeBtn");
    finishReveal();
    game.click("VIPIncreasePopup");
  }

  void buyStarterPack() {
    game.click("RevampedStarterPackBanner");
    game.click("buyBtn");
    game.click("VIPIncreasePopup");
    game.click("RevampedDialogWindow/closeBtn");
    finishReveal();
  }

  static void setAmount(int bundleID, int amount) {
    BundleBook::lookup(bundleID)->getItemDataForDisplayItem()->setQty(amount);
  }

  static void letGameRunAheadOfServer(double milliseconds) {
    constexpr const char* serverVersion = "1.0";
    ServerPlugin::setDate(ServerPlugin::getDate() + milliseconds, serverVersion);
  }

  // Waits until all prizes have been shown, and returns to the previous window.
  void finishReveal() {
    game.until("continueBtn");
    game.click("continueBtn");
  }

  void logInAt(const std::string& time) {
    tellServer("clock 2026-12-10 " + time);
    game.login("veteran");
  }
  void openFreeBagAt(const std::string& time) {
    logInAt(time);
    openOffer(FREE_BAG);
  }

  // Uses the free summon of the day in the window that sells the bag.
  void takeFreeSummon() {
    game.click("oneSummon");
    finishReveal();
  }

  // At midnight, the alchemy store gets new stock. Here, the game fails to load it.
  void waitForFailedRestock() {
    refuseNext(game.server(), RefreshStoreDALC::GET_REFRESH_STORE, ErrorCode::SERVER_MAINTENANCE);
    game.wait(MINUTE);
    dismiss("short break");
  }
  // Buys the first offer of the alchemy store.
  void buyAlchemyOffer() {
    game.click("offer0");
    game.click("yesBtn");
    game.click("RevampedItemLootWindow/closeBtn");
    game.expect(SOLD_OUT_OFFER);
  }
  static constexpr const char* SOLD_OUT_OFFER = "offer0\"SOLD OUT\"";
};

// Tests that change the data files. Each has a server of its own.
struct ChangedShop : PlayTest {
  void setVariable(const char* name, int value) {
    pugi::xml_document book;
    book.append_copy(game.server().data.root("VariableBook.xml"));
    book.document_element().child("variables").child(name).text().set(value);
    std::ostringstream text;
    book.save(text);
    game.server().data.put("VariableBook.xml", text.str());
  }
  // Adds VIP points to an offer, which otherwise only offers for real money have.
  void addVipPointsTo(int bundleID, int points) {
    pugi::xml_node bundles = game.server().data.root("BundleBook.xml");
    bundles.find_child_by_attribute("id", std::to_string(bundleID).c_str())
        .append_attribute("vipExp") = points;
  }
};

}  // namespace

// Tiles and the windows of bags

TEST_F(ShopWindows, TileShowsHowManyPurchasesAreLeft) {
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
               {"none", 3, 3, ""}};
  for (const auto& [limit, allowed, bought, text] : cases)
    EXPECT_EQ(tileOf({.limit = limit, .allowed = allowed, .bought = bought})->specialText(), text);
}

// The bag is free once a week. The days are counted from midnight.
TEST_F(ShopWindows, TileShowsWhenBagIsFree) {
  const Bag available{.limit = "freeperday", .allowed = 1, .bought = 0};
  const Bag taken{.limit = "freeperday", .allowed = 1, .bought = 1};

  EXPECT_EQ(tileOf(available)->specialText(), "1 FREE BAG");
  EXPECT_EQ(tileOf(taken)->specialText(), "Free in: 6 Days");
}

TEST_F(ShopWindows, OnlySoldOutTilesAreDark) {
  const auto colorOf = [](const Bag& bag) { return tileOf(bag)->child("frame").color(); };
  const auto available = colorOf({.limit = "days", .allowed = 1});

  EXPECT_EQ(colorOf({.limit = "none"}), available);
  EXPECT_NE(colorOf({.limit = "days", .allowed = 1, .bought = 1}), available);
}

// One bag costs 10 diamonds.
TEST_F(ShopWindows, SecondButtonSellsTenBags) {
  openBag({.limit = "none"});

  game->expect("oneSummon", "10");
  game->expect("tenSummon", "100");
  game->expect("tenLabel", "x10 SUMMON");
}

TEST_F(ShopWindows, SecondButtonSellsAllBagsIfFewerThanTenAreLeft) {
  openBag({.limit = "days", .allowed = 4});

  game->expect("tenSummon", "40");
  game->expect("tenLabel", "x4 SUMMON");
}

TEST_F(ShopWindows, LastBagNeedsNoSecondButton) {
  openBag({.limit = "days", .allowed = 1});

  game->expect("oneSummon", "10");
  game->gone("tenSummon");
  game->gone("tenLabel");
}

// One bag costs 10 diamonds.
TEST_F(ShopWindows, TenBagsIncludeFreeOnes) {
  openBag({.limit = "freeperday", .allowed = 3});

  game->expect("oneSummon", "FREE");
  game->expect("tenSummon", "70");
  game->expect("tenLabel", "x7 SUMMON + 3 FREE");
}

TEST_F(ShopWindows, TenBagsAreFreeIfPlayerHasMoreFreeOnes) {
  openBag({.limit = "freeperday", .allowed = 12});

  game->expect("tenSummon", "FREE");
  game->expect("tenLabel", "x10 SUMMON");
}

TEST_F(ShopWindows, ButtonForAllFreeBagsNeedsSeveral) {
  openBag({.limit = "freeperday", .allowed = 1});
  game->expect("oneSummon", "FREE");
  game->gone("allFreeBtn");

  openBag({.limit = "freeperday", .allowed = 12});
  game->expect("allFreeBtn", "12X FREE");
}

// The platform's store always charges for it, even if the catalogue says that it is free.
TEST_F(ShopWindows, BagForRealMoneyIsNeverFree) {
  openBag({.limit = "freeperday", .allowed = 1, .cost = "productID='bag' price='1.99'"});

  game->expect("oneSummon", "$1.99");
  game->gone("tenSummon");
  EXPECT_EQ(game->unseenFlaws().size(), 1u);  // warns the staff about the catalogue
}

TEST_F(ShopWindows, ChancesOfPrizesIncludeHiddenOnes) {
  openBag({});

  game->expect("dropRateTxt", "%16.6");  // 1 of 6, because the hidden prize is five times as likely
}

TEST_F(ShopWindows, BagIgnoresClicksWhileSlidingIn) {
  const std::string question = "RevampedDialogWindow";  // asks to confirm the purchase
  openBag({});
  const Point buyButton = game->aim("oneSummon");

  openBag({});
  game->wait(100);
  game->click(buyButton);
  game->wait(2000);
  EXPECT_FALSE(game->has(question));

  game->click(buyButton);
  game->expect(question);
}

TEST_F(ShopWindows, VipBadgeMarksOffersWithExtraItemsForVipLevel) {
  player().setVipLevel(1);

  EXPECT_TRUE(hasVipBadge(HANDFUL_OF_DIAMONDS));
  EXPECT_FALSE(hasVipBadge(POUCH_OF_GOLD));  // contains the same for everybody
}

TEST_F(ShopWindows, MarketLeavesResourcesVisibleWhileAnotherWindowSlidesOut) {
  game->click("More");
  game->click("MoreInGameWindow/closeBtn");

  openMarket();

  EXPECT_TRUE(Shade::of(DialogManager::getLastDialog())->leavesTopClear());
}

// Reveals

// The chest opens by itself after three seconds. Then each prize is shown for two seconds.
TEST_F(ShopWindows, RevealShowsOnePrizeAfterAnotherAndThenSummary) {
  DialogManager::showDialog(make<Reveal>(currencies({GOLD, DIAMONDS}), Reveal::CHEST_TYPE_REGULAR));

  game->wait(4 * SECOND);
  EXPECT_TRUE(game->has("namePlate\"1,200 GOLD\""));
  EXPECT_FALSE(game->has("continueBtn"));

  game->wait(2 * SECOND);
  EXPECT_TRUE(game->has("namePlate\"DIAMONDS\""));

  game->wait(2 * SECOND);
  EXPECT_TRUE(game->has("ReceivedItemPlate\"1,200 Gold\""));
  EXPECT_TRUE(game->has("continueBtn"));
}

TEST_F(ShopWindows, RevealHidesMainScreenUntilPlayerContinues) {
  skipAnimations();
  DialogManager::showDialog(make<Reveal>(currencies({GOLD})));
  EXPECT_FALSE(game->has("MenuScreen"));

  game->click("continueBtn");

  game->expect("MenuScreen");
}

// Summoned pets are revealed like purchases, but nothing can be bought again.
TEST_F(ShopWindows, RevealWithoutOfferHasNoButtonToBuyAgain) {
  skipAnimations();
  const auto reveal = make<Reveal>(currencies({GOLD}));

  DialogManager::showDialog(reveal);

  game->expect("continueBtn");
  EXPECT_FALSE(reveal->summonBtn());
}

TEST_F(ShopWindows, RevealIgnoresBackKey) {
  const auto reveal = make<Reveal>(currencies({GOLD}));
  DialogManager::showDialog(reveal);

  EXPECT_FALSE(reveal->doBack());

  EXPECT_EQ(DialogManager::getLastDialog(), reveal.get());
}

// A player who clicks quickly to skip the animation may hit a prize.
TEST_F(ShopWindows, QuickClicksDoNotOpenPrizesInSummary) {
  const Ref<Reveal> reveal = openChest(currencies({GOLD, DIAMONDS}));
  game->click("skipBtn");
  const Point prize = platesOf(*reveal).at(1)->bounds(nullptr).center();

  game->click(prize);
  EXPECT_FALSE(showsDetails(*reveal));

  game->wait(2500);
  game->click(prize);
  EXPECT_TRUE(showsDetails(*reveal));
}

TEST_F(ShopWindows, QuickClicksDoNotOpenSinglePrize) {
  const Ref<Reveal> reveal = openChest(currencies({GOLD}));
  game->expect("placeholderItem");
  const Point prize = reveal->bounds(nullptr).center();

  game->click(prize);
  EXPECT_FALSE(showsDetails(*reveal));

  game->wait(2500);
  game->click(prize);
  EXPECT_TRUE(showsDetails(*reveal));
}

TEST_F(ShopWindows, SkippedRevealDoesNotFlash) {
  const Ref<Reveal> reveal = openChest(currencies({GOLD, DIAMONDS}));

  game->click("skipBtn");
  game->wait(1000);

  EXPECT_EQ(reveal->child<Sprite>("light").count(), 1);  // only the placeholder
}

TEST_F(ShopWindows, ReducedAnimationsSkipTheChest) {
  skipAnimations();

  DialogManager::showDialog(make<Reveal>(currencies({GOLD, DIAMONDS})));

  game->expect("ReceivedItemPlate#2");  // the summary
  EXPECT_FALSE(game->has("crystal"));   // the chest
  EXPECT_FALSE(game->has("skipBtn"));
}

// The button fades in after the prizes, which takes about a second and a half.
TEST_F(ShopWindows, BuyAgainButtonWorksOnlyAfterFadingIn) {
  int clicks = 0;
  const Ref<Reveal> reveal = revealBags({}, [&clicks](int) { ++clicks; });
  const Point button = reveal->summonBtn()->bounds(nullptr).center();

  game->wait(1000);
  game->click(button);
  EXPECT_EQ(clicks, 0);

  game->wait(1000);
  game->click(button);
  EXPECT_EQ(clicks, 1);
}

TEST_F(ShopWindows, RevealOfSeveralBagsOffersTenMore) {
  int bought = 0;
  revealBags({}, [&bought](int qty) { bought = qty; });
  game->expect("summonTxt", "10X SUMMON");

  game->click("summonBtn");

  EXPECT_EQ(bought, 10);
}

// One bag costs 10 diamonds.
TEST_F(ShopWindows, RevealChargesOnlyForBagsThatAreNotFree) {
  const Bag threeAreFree{.limit = "freeperday", .allowed = 3};

  revealBags(threeAreFree, {});

  game->expect("summonTxt", "10X SUMMON");
  game->expect("summonBtn", "70");
}

TEST_F(ShopWindows, SummaryGivesBadgesTheColorOfTheirPet) {
  skipAnimations();

  DialogManager::showDialog(make<Reveal>(ItemList{pet(LEGENDARY), badgeOf(LEGENDARY)}));

  game->expect("ReceivedItemPlate#2", "Badge");
  EXPECT_EQ(game->find("ReceivedItemPlate#2/rarityBG").color(),
            game->find("ReceivedItemPlate#1/rarityBG").color());
}

// Prizes of the best grade glow, unless most prizes have it.
TEST_F(ShopWindows, OnlyOutstandingPrizesGlow) {
  EXPECT_THAT(glowInSummary({pet(EPIC)}), ElementsAre(false));
  EXPECT_THAT(glowInSummary({pet(EPIC), pet(EPIC)}), ElementsAre(false, false));
  EXPECT_THAT(glowInSummary({pet(COMMON), pet(EPIC)}), ElementsAre(false, true));
  EXPECT_THAT(glowInSummary({pet(EPIC), pet(COMMON), pet(COMMON), pet(EPIC)}),
              ElementsAre(true, false, false, true));
}

TEST_F(ShopWindows, BadgesGlowLikeTheirPet) {
  EXPECT_THAT(glowInSummary({pet(COMMON), badgeOf(EPIC)}), ElementsAre(false, true));
}

TEST(RevealChests, FirstMatchingWordDecidesTypeOfChest) {
  EXPECT_EQ(Reveal::getChestType("dark RED chest"), Reveal::CHEST_TYPE_CRYSTAL);
  EXPECT_EQ(Reveal::getChestType("advanced chest"), Reveal::CHEST_TYPE_REGULAR);
  EXPECT_EQ(Reveal::getChestType("Advanced"), Reveal::CHEST_TYPE_ADVANCED);
  EXPECT_EQ(Reveal::getChestType("yellow"), Reveal::CHEST_TYPE_CRYSTAL_SUMMON);
  EXPECT_EQ(Reveal::getChestType(""), Reveal::CHEST_TYPE_CRYSTAL);
}

TEST_F(ShopWindows, SingleRewardCanBeClaimed) {
  DialogManager::showDialog(make<ShopRewardSingleWindow>(ItemLoot{.itemData = pet(LEGENDARY)}));
  game->expect("titleTxt", "Pet Purchased");

  game->click("claimBtn");

  game->gone("ShopRewardSingleWindow");
}

TEST_F(ShopScreens, SingleRewardCanBeUsed) {
  game.login("veteran");
  const Record<ItemRef> boost = ItemBook::lookup(1, ItemRef::ITEM_TYPE_TIMED_MODIFIER);
  const ItemLoot reward{.itemData = make<ItemData>(boost)};
  DialogManager::showDialog(make<ShopRewardSingleWindow>(reward));

  game.click("useBtn");
  game.click("yesBtn");

  game.gone("ShopRewardSingleWindow");
  EXPECT_EQ(player().timedModifiers().back()->timedModifierRef(), boost);
}

// Purchases

TEST_F(ShopWindows, DeclinedPurchaseCostsNothing) {
  const int diamonds = player().credits();
  openOffer(POUCH_OF_GOLD);

  game->click("buyBtn");
  game->click("noBtn");
  game->wait(500);

  EXPECT_EQ(player().credits(), diamonds);
}

TEST_F(ShopWindows, RejectedPurchaseCostsNothing) {
  const int diamonds = player().credits();
  openOffer(POUCH_OF_GOLD);

  refuseNext(game->server(), BundleDALC::BUY_ITEM, ErrorCode::BUNDLE_SOLDOUT);
  game->click("buyBtn");
  game->click("yesBtn");

  game->expect("RevampedDialogWindow", "sold out");
  EXPECT_EQ(player().credits(), diamonds);
}

TEST_F(ShopScreens, PurchaseCountsEvenIfPopupClosesBeforeAnswer) {
  constexpr int price = 40, goldInPouch = 5000;
  game.login("veteran");
  const int gold = player().gold(), diamonds = player().credits();
  openOffer(POUCH_OF_GOLD);
  game.click("buyBtn");
  game.expect("yesBtn");

  game.find("yesBtn").dispatch(event::click);  // game.click() would wait for the answer
  DialogManager::clearDialogs();
  game.wait(500);

  EXPECT_EQ(player().gold(), gold + goldInPouch);
  EXPECT_EQ(player().credits(), diamonds - price);
}

// The Market is hidden while the window of a card is open. This card can be bought once a week.
TEST_F(ShopScreens, MarketReappearsWhenCardIsSoldOut) {
  game.login("veteran");
  openMarket();
  game.click("RevampedShopPopup/" + tile(SUNDAY_FEAST));
  game.expect("RevampedBundlePopup");
  EXPECT_FALSE(game.has("RevampedShopPopup"));

  buyEmptyCard(SUNDAY_FEAST);

  game.expect("RevampedShopPopup/" + tile(SUNDAY_FEAST), "SOLD OUT");
  game.gone("RevampedBundlePopup");
}

// The purchase raises the player's VIP level. From then on, the offer contains extra diamonds.
TEST_F(ShopScreens, OpenPopupAddsItemsOfNewVipLevel) {
  game.login("veteran");
  openOffer(HANDFUL_OF_DIAMONDS);
  game.expect("BundleItemTile");
  EXPECT_FALSE(game.has("BundleItemTile#2"));

  buyDiamondsForMoney();

  game.expect("BundleItemTile#2");
}

TEST_F(ChangedShop, PurchaseWithDiamondsRaisesVipLevelImmediately) {
  constexpr int enoughForNextLevel = 9000;
  addVipPointsTo(POUCH_OF_GOLD, enoughForNextLevel);
  game.login("veteran");
  const int level = player().vipLevel();

  openOffer(POUCH_OF_GOLD);
  game.click("buyBtn");
  game.click("yesBtn");
  game.until("continueBtn");

  EXPECT_GT(player().vipLevel(), level);
}

// The player reaches an achievement just before the answer to the purchase arrives.
TEST_F(ShopScreens, AchievementNoticeWaitsForPurchaseReveal) {
  game.login("veteran");
  openOffer(FREE_BAG);
  game.aim("oneSummon");  // waits until the window is ready
  tellServer("lag 500");
  tellServer("did veteran defeat 12000");  // enough pets for the achievement

  game.click("oneSummon");
  game.until("RevampedShopItemsRecievedPage");
  EXPECT_FALSE(game.has("RevampedAchievementCompletePopup"));

  finishReveal();
  game.expect("RevampedAchievementCompletePopup");
}

TEST_F(ShopScreens, HugeAmountDoesNotCoverTimeThatIsLeft) {
  game.login("veteran");
  setAmount(WINTER_PARCEL, 250'000'000);

  openSection("bundlesBtn");
  game.expect(tile(WINTER_PARCEL) + "/qtyTxt", "x250,000,000");

  const Rect amount = game.find(tile(WINTER_PARCEL) + "/qtyTxt").bounds(nullptr);
  const Rect timeLeft = game.find(tile(WINTER_PARCEL) + "/StopWatchCounter").bounds(nullptr);
  EXPECT_TRUE(amount.intersection(timeLeft).empty());
}

TEST_F(ShopScreens, HugeAmountFitsIntoPopup) {
  game.login("veteran");
  setAmount(ENERGY_REFILL, 250'000'000);

  openOffer(ENERGY_REFILL);

  game.expect("BundleItemTile", "x250,000,000");
  game.check();  // fails if a text is cut off
}

TEST_F(ShopWindows, StripKeepsScrollPositionWhenResized) {
  game->click("shopBtn");
  game->click("resourcesBtn");
  game->wheel(game->aim("RowList"), -1);
  game->wait(500);
  const double before = scrollPosition();
  ASSERT_GT(before, 0);

  game->setSize(900, 480);

  EXPECT_DOUBLE_EQ(scrollPosition(), before);
}

// Free bags

TEST_F(ShopScreens, FreeBagReturnsAtMidnight) {
  logInAt("23:58:00");
  openSection("summonsBtn");
  game.click(tile(FREE_BAG));
  takeFreeSummon();
  game.click("RevampedGrabbagPopup/closeBtn");
  game.expect(tile(FREE_BAG), "Free in:");

  game.wait(2 * MINUTE + 5 * SECOND);

  game.expect(tile(FREE_BAG), "1 FREE BAG");
  game.expect(tile(FREE_BAG) + "/costTxt", "FREE");
}

TEST_F(ShopScreens, FreeBagReturnsAfterSleepingPastMidnight) {
  openFreeBagAt("20:00:00");
  takeFreeSummon();
  game.expect("oneSummon", PRICE_OF_NEXT_BAG);
  ASSERT_FALSE(BundleChecker::isFreeBagAvailable());

  game.skip(10 * HOUR);

  game.expect("oneSummon", "FREE");
  EXPECT_TRUE(BundleChecker::isFreeBagAvailable());
}

// The game asks the server for the new free bag a few seconds after midnight. Otherwise, it would
// ask too early if the server's clock is slow.
TEST_F(ShopScreens, FreeBagReturnsEvenIfServersClockIsSlow) {
  openFreeBagAt("23:59:00");
  takeFreeSummon();
  game.expect("oneSummon", PRICE_OF_NEXT_BAG);

  letGameRunAheadOfServer(3 * SECOND);
  game.wait(MINUTE + 10 * SECOND);

  game.expect("oneSummon", "FREE");
}

TEST_F(ShopScreens, ButtonForAllFreeBagsWorksAgainAfterMidnight) {
  setVipLevel(4);  // two free bags a day
  openFreeBagAt("20:00:00");
  game.click("allFreeBtn");
  finishReveal();
  game.expectGreyed("allFreeBtn");

  game.skip(10 * HOUR);
  game.click("allFreeBtn");

  game.until("RevampedShopItemsRecievedPage");  // shows the prizes
}

// At midnight, the game asks the server how many free bags are left. Here, the server rejects that.
TEST_F(ShopScreens, FreeBagIsGoneOnceTakenEvenAfterFailedUpdate) {
  openFreeBagAt("23:59:50");
  refuseNext(game.server(), BundleDALC::UPDATE_BUNDLES, ErrorCode::SERVER_MAINTENANCE);
  game.wait(20 * SECOND);
  dismiss("short break");

  takeFreeSummon();

  game.expect("oneSummon", PRICE_OF_NEXT_BAG);
}

TEST_F(ShopScreens, TakenFreeBagIsAlsoGoneInOtherWindow) {
  game.login("veteran");
  openOffer(FREE_BAG);
  openOffer(FREE_BAG);  // in front of the first window

  takeFreeSummon();
  game.click("RevampedGrabbagPopup/closeBtn");
  game.gone("oneSummon#2");  // only the first window is left

  game.expect("oneSummon", PRICE_OF_NEXT_BAG);
}

// VIP levels

TEST_F(ShopWindows, VipNoticeIgnoresClicksWhileFadingIn) {
  constexpr Point onNotice{400, 240};
  const auto notice = make<VIPIncreasePopup>(3, VIPIncreasePopup::ON_CLICK_ONLY);
  constexpr double seconds = 0.5, delay = 0.5;
  Util::fadeIn(notice, seconds, delay);
  DialogManager::showDialog(notice);

  game->click(onNotice);
  game->wait(2000);
  EXPECT_TRUE(game->has("VIPIncreasePopup"));

  game->click(onNotice);
  game->gone("VIPIncreasePopup");
}

TEST_F(ShopWindows, VipNoticeClosesWithBackKey) {
  const auto notice = make<VIPIncreasePopup>(3, VIPIncreasePopup::ON_CLICK_ONLY);
  DialogManager::showDialog(notice);

  EXPECT_TRUE(notice->doBack());

  EXPECT_FALSE(game->has("VIPIncreasePopup"));
}

TEST_F(ShopWindows, VipNoticeCanCloseByItself) {
  DialogManager::showDialog(make<VIPIncreasePopup>(3, VIPIncreasePopup::BY_ITSELF));
  game->expect("vipIncreaseTxt", "VIP 3");

  game->wait(TIME_OF_NOTICE);

  EXPECT_FALSE(game->has("VIPIncreasePopup"));
}

TEST_F(ShopWindows, VipNoticeCanStayUntilClick) {
  constexpr Point besideNotice{5, 5};
  DialogManager::showDialog(make<VIPIncreasePopup>(3, VIPIncreasePopup::ON_CLICK_ONLY));
  game->wait(TIME_OF_NOTICE);
  EXPECT_TRUE(game->has("VIPIncreasePopup"));

  game->click(besideNotice);

  game->gone("VIPIncreasePopup");
}

TEST_F(ShopWindows, VipWindowSaysThatHighestLevelIsReached) {
  player().setVipLevel(99);

  DialogManager::showDialog(make<RevampedVIPWindow>());

  game->expect("requiredRubiesTxt", "MAX VIP LEVEL REACHED");
  game->gone("vipLevelArrowRight");
}

TEST_F(ShopWindows, VipWindowHasNoArrowBelowLowestLevel) {
  player().setVipLevel(0);

  DialogManager::showDialog(make<RevampedVIPWindow>());

  game->expect("RevampedVIPWindow", "VIP: 1 LOCKED!");
  game->expect("vipLevelArrowRight");
  game->gone("vipLevelArrowLeft");
}

// The levels 2 and 3 have been removed from the game. The player still has level 2.
TEST_F(ChangedShop, VipWindowSkipsMissingLevels) {
  tellServer("spoil VIPBook.xml <x><levels><level level='1'/><level level='4'/></levels></x>");
  game.account("veteran").state()[CHARACTER_VIP_LEVEL] = 2;
  game.login("veteran");

  DialogManager::showDialog(make<RevampedVIPWindow>());
  game.expect("RevampedVIPWindow", "VIP: 4 LOCKED!");

  game.click("vipLevelArrowLeft");
  game.expect("RevampedVIPWindow", "VIP: 1 UNLOCKED!");
}

TEST_F(ShopWindows, VipWindowShowsPointsForNextLevel) {
  player().setVipLevel(1);
  const int points = player().vipCurrentExperience();
  const int needed = VIPBook::lookup(2)->rubiesNeeded();

  DialogManager::showDialog(make<RevampedVIPWindow>());

  game->expect("requiredRubiesTxt", std::to_string(points) + "/" + std::to_string(needed));
}

TEST_F(ShopWindows, VipLevelThreeAddsTenthToExperienceFromBattles) {
  EXPECT_EQ(experienceAt(3) - experienceAt(0), 1000 / 10);
}

// Starter packs

TEST_F(ShopScreens, StarterPackCanBeBoughtOnPhone) {
  constexpr int goldInPack = 25'000;
  game.restart({{"platform", std::to_string(AppInfo::PLATFORM_ANDROID)}});
  game.login("veteran");
  const int gold = player().gold();

  buyStarterPack();

  EXPECT_EQ(player().gold(), gold + goldInPack);
  game.gone("RevampedStarterPackWindow");
  game.gone("RevampedStarterPackBanner");
}

TEST_F(ShopWindows, AdvertisedBundleHasNoTileInItsSection) {
  const int advertised = advertiseBundle();

  game->click("shopBtn");
  game->expect("SaleBanner", BundleBook::lookup(advertised)->name);
  game->click("summonsBtn");

  game->expect(tile(FREE_BAG));
  game->gone(tile(advertised));
}

// Players with even and with odd ids get different contents, which are both empty here.
TEST_F(ChangedShop, StarterPackLeavesUnusedSlotsEmpty) {
  game.server().data.put("StarterPackBook.xml",
                         R"(<x><starterPack id="1" name="Pack" hours="48"><pools>
      <pool id="even"><view/></pool><pool id="odd"><view/></pool></pools></starterPack></x>)");
  game.restart();
  game.login("veteran");

  game.click("RevampedStarterPackBanner");

  for (const std::string slot : {"item0", "item1", "item2", "item3", "item4"})
    EXPECT_EQ(text(slot + "/nameTxt"), "") << slot;
}

// The server has just offered the pack, for 48 hours.
TEST_F(ShopScreens, ExpiredStarterPackClosesItsWindow) {
  game.login("veteran");
  game.click("RevampedStarterPackBanner");
  game.expect("RevampedStarterPackWindow", "Fernfox");

  game.skip(48 * HOUR - 10 * SECOND);

  game.untilGone("RevampedStarterPackWindow");
  game.gone("RevampedStarterPackBanner");
  game.check();
}

// The alchemy store

TEST_F(ChangedShop, AlchemyStoreWithoutOffersIsComingSoon) {
  setVariable("fusionDustShopSlots", 0);
  game.restart();
  game.login("veteran");

  game.click("More");
  game.click("alchemyBtn");

  game.expect("RevampedDialogWindow", "Coming soon");
  game.gone("RefreshStoreWindow");
}

TEST_F(ShopWindows, AlchemyStoreExplainsRejectedRefresh) {
  openAlchemyStore();

  refuseNext(game->server(), RefreshStoreDALC::DO_REFRESH_STORE_PURCHASE,
             ErrorCode::INSUFFICIENT_REFRESH_SHOP);
  game->click("GuildStoreRefreshButtonWrapper");
  game->click("yesBtn");

  game->expect("RevampedDialogWindow", "enough Fusion Dust");
}

TEST_F(ShopWindows, AlchemyStoreOpensOnlyOnce) {
  openAlchemyStore();
  game->expect("offer0");

  openAlchemyStore();
  game->wait(1000);

  EXPECT_FALSE(game->has("offer0#2"));
}

TEST_F(ShopScreens, AlchemyPurchaseIsCredited) {
  game.login("veteran");
  openAlchemyStore();

  buyAlchemyOffer();

  expectServerAgrees();
}

TEST_F(ShopScreens, AlchemyStoreUpdatesBalance) {
  game.login("veteran");
  const Record<ItemRef> dust = CurrencyBook::lookup(CurrencyRef::CURRENCY_FUSION_DUST);
  player().setItemQty(dust, 800);
  openAlchemyStore();
  game.expect("balanceTxt", "800");

  player().addItem(make<ItemData>(dust, 5));

  game.expect("balanceTxt", "805");
}

TEST_F(ShopScreens, FailedRestockOfAlchemyStoreCanBeRepeated) {
  logInAt("23:59:00");
  openAlchemyStore();
  buyAlchemyOffer();
  waitForFailedRestock();

  game.click("retryBtn");

  game.expect("offer0");
  EXPECT_FALSE(game.has(SOLD_OUT_OFFER)) << "a new offer should have replaced it";
}

TEST_F(ShopScreens, AlchemyOfferReplacedAtMidnightCannotBeBought) {
  logInAt("23:59:00");
  openAlchemyStore();
  game.click("offer0");
  game.expect("yesBtn");

  game.wait(MINUTE + 2 * SECOND);
  game.click("yesBtn");

  game.expect("RevampedDialogWindow", "isn't available");
}
