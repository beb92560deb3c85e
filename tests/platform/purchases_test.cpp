#include "Droskans.h"
#include "dalcs/BundleDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Payments.h"
#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/error/ErrorCode.h"
#include "runtime/storage/Files.h"
#include "tests/platform/Playing.h"
#include "ui/dialog/DialogManager.h"
#include "ui/more/RestoreTransactions.h"
#include "ui/payment/Purchase.h"
#include "utility/Format.h"

using localserver::Json;
using localserver::Simulation;
using namespace localserver::simulation;
using namespace testing;

namespace {

// Ids of two bundles of diamonds, the VIP points that they are worth, and their contents.
constexpr int HANDFUL = 41, BAG = 42;
constexpr int HANDFUL_POINTS = 10, BAG_POINTS = 50;
constexpr int HANDFUL_DIAMONDS = 80, BAG_DIAMONDS = 450;
// Their ids in the store.
constexpr const char *HANDFUL_PRODUCT = "gems_80", *BAG_PRODUCT = "gems_450";

constexpr int ANDROID = AppInfo::PLATFORM_ANDROID, WEB = AppInfo::PLATFORM_ARMOR_GAMES,
              LOCAL = AppInfo::PLATFORM_LOCAL;

// Messages of the device's store.
constexpr int PRICES = 2, PURCHASE_SUCCEEDED = 6, PURCHASE_FAILED = 7;

class Buyer : public Playing {
 public:
  explicit Buyer(int platform) : Playing(platform), platform_(platform) {
    game.login("veteran");
    pointsBefore_ = player().vipCurrentExperience();
  }

  // Starts a purchase. Returns false if it can't start. Its result is added to `results`.
  bool buy(int bundle = HANDFUL) { return buy(*BundleBook::lookup(bundle)); }
  bool buy(const BundleRef& bundle) {
    const auto onResult = [this](PurchaseEvent& result) { results.push_back(result.success); };
    return Purchase::instance().buyIAP(bundle, nullptr, onResult);
  }

  // Buys a bundle while nothing goes wrong.
  void buySuccessfully(int bundle = HANDFUL) {
    results.clear();
    ASSERT_TRUE(buy(bundle));
    game.until("descTxt", "Thank you");
    closeWindows();
    EXPECT_THAT(results, ElementsAre(true));
  }

  // Pays for a bundle. The connection drops before the store has sent the receipt, so the player
  // doesn't receive the bundle yet.
  void payWithoutReceipt(int bundle = HANDFUL) {
    setService("store", "silent");
    buy(bundle);
    reconnect();
    setService("store", "ok");
  }

  // Buys a bundle. The connection drops before the game can tell the store that the server has
  // credited the purchase.
  void buyWithoutConfirming(int bundle = HANDFUL) {
    payWithoutReceipt(bundle);
    dropNextReply(game.server(), BundleDALC::RESTORE_IAP);
    claimPaidItems();
    ASSERT_EQ(purchasesHeldByStore(), 1u);
  }

  // Closes every window that appears, as a player would, until the main screen is free.
  void closeWindows() {
    for (int i = 0; i < 20; ++i) {
      game.wait(1500);
      if (game.has("\"Reconnect\""))
        play("click \"Reconnect\"; until MenuScreen");
      else if (!DialogManager::hasPopup())
        return;
      else if (auto* window = dynamic_cast<BasicWindow*>(DialogManager::getLastDialog()))
        window->close();
      else if (!DialogManager::isLoading())
        game.click(Point{400, 240});
    }
    FAIL() << "the game is stuck\n" << game.tree();
  }

  // Drops the connection and logs in again.
  void reconnect() {
    play("server drop");
    closeWindows();
  }

  // Asks the store for purchases that weren't credited, as the player can do in a window.
  void restore() {
    DialogManager::showDialog(make<RestoreTransactions>());
    game.click("restoreBtn");
  }

  // Receives the purchases that weren't credited. Phones restore them from the store. On the web,
  // they are credited at the next log-in.
  void claimPaidItems() {
    if (platform_ == ANDROID)
      restore();
    else
      play("server drop");
    closeWindows();
  }

  // Returns how many purchases the store still holds, because the game hasn't consumed them.
  static std::size_t purchasesHeldByStore() {
    return memory().value("owned", Json::array()).size();
  }

  // Adds a receipt to the purchases that the store holds.
  static void addToStore(const Json& receipt) {
    remember([&](Json& store) { store["owned"].push_back(receipt); });
  }

  // Returns how many web payments the server has received, but not credited yet.
  std::size_t uncreditedWebPayments() { return onServer().at("_webPayments").size(); }

  // Sends a message of the device's store to the game.
  static void storeSays(int message, const Json& payload) {
    const Json event = {{"action", message}, {"payload", payload.dump()}};
    NativeLayer::Status status("purchase", event.dump());
    Device::current().native->dispatch(status);
  }

  void requestPriceOf(const char* product) {
    const auto onPrices = [this](PurchaseEvent& details) {
      for (const IAPData& item : details.items) pricedProducts.push_back(item.productID);
    };
    Purchase::instance().getItemDetails({product}, nullptr, onPrices);
  }

  // Returns the VIP points that the player has received for purchases.
  int pointsReceived() { return player().vipCurrentExperience() - pointsBefore_; }

  struct Totals {
    int payments = 0;   // how often the player has paid
    int vipPoints = 0;  // what the player has received for the purchases
  };

  // Also checks that client and server agree, and that the store holds no purchase that wasn't
  // credited.
  void expectTotals(const Totals& totals) {
    const int points = pointsBefore_ + totals.vipPoints;
    EXPECT_EQ(Simulation::payments(), totals.payments);
    EXPECT_EQ(onServer().value(EsConstants::CHARACTER_VIP_EXPERIENCE, 0), points);
    EXPECT_EQ(player().vipCurrentExperience(), points);
    EXPECT_EQ(player().credits(), onServer().at(EsConstants::CHARACTER_CREDITS));
    EXPECT_EQ(purchasesHeldByStore(), 0u);
  }

  // Checks that the player has paid for this many handfuls of diamonds and received them.
  void expectPaidAndCredited(int count) {
    expectTotals({.payments = count, .vipPoints = count * HANDFUL_POINTS});
  }

  std::vector<bool> results;                // whether each purchase has succeeded
  std::vector<std::string> pricedProducts;  // products whose prices the game has received

 private:
  const int platform_;
  int pointsBefore_;
};

// A purchase that something may interrupt.
struct Interruption {
  const char* name;
  int platform;
  const char* before = "";    // commands before the purchase
  const char* during;         // commands after it has started
  bool paid;                  // whether the store has taken the money
  std::vector<bool> results;  // whether it has succeeded, unless nobody was told
};

void PrintTo(const Interruption& interruption, std::ostream* to) { *to << interruption.name; }

const Interruption interruptions[] = {
    {.name = "None",
     .platform = ANDROID,
     .during = "expect descTxt Thank you",
     .paid = true,
     .results = {true}},
    {.name = "Cancelled",
     .platform = ANDROID,
     .before = "device store cancel",
     .during = "wait 1000; gone descTxt",
     .paid = false,
     .results = {false}},
    {.name = "StoreError",
     .platform = ANDROID,
     .before = "device store fail",
     .during = "expect descTxt code: 6 message: Declined",
     .paid = false,
     .results = {false}},
    {.name = "TwoMinutesOfPaying",
     .platform = ANDROID,
     .before = "device store slow",
     .during = "server silence on; wait 119000; server silence off; expect descTxt Thank you",
     .paid = true,
     .results = {true}},
    {.name = "StoreNeverAnswers",
     .platform = ANDROID,
     .before = "device store silent",
     .during = "wait 1000; skip 900000; expect descTxt nothing is lost",
     .paid = true,
     .results = {false}},
    {.name = "StoreAnswersGarbage",
     .platform = ANDROID,
     .before = "device store garbage",
     .during = "expect descTxt Purchase data not found.",
     .paid = true,
     .results = {false}},
    {.name = "ServerRefuses",
     .platform = ANDROID,
     .before = "server refuse 151 19 3",
     .during = "until descTxt Restore Transactions",
     .paid = true,
     .results = {false}},
    {.name = "ServerAnswersWithoutCode",
     .platform = ANDROID,
     .before = "server silence on",
     .during = "wait 1000; server push 19 3; expect descTxt payment has been taken",
     .paid = true,
     .results = {false}},
    {.name = "UnknownCode",
     .platform = ANDROID,
     .before = "server silence on",
     .during = R"(wait 1000; server push 19 3 {"pur03": 55}; expect descTxt An error occured)",
     .paid = true,
     .results = {false}},
    {.name = "ServerSilent",
     .platform = ANDROID,
     .before = "server silence on",
     .during = "wait 62000; expect \"Reconnect\"",
     .paid = true,
     .results = {}},
    {.name = "ConnectionLostWhilePaying",
     .platform = ANDROID,
     .before = "device store slow",
     .during = "wait 1000; server drop; click \"Reconnect\"; until MenuScreen; wait 120000; expect "
               "\"arrived late\"",
     .paid = true,
     .results = {}},
    {.name = "ConnectionLostBeforeTheVerdict",
     .platform = ANDROID,
     .before = "server silence on",
     .during = "wait 1000; server drop",
     .paid = true,
     .results = {}},
    {.name = "VerdictLost",
     .platform = ANDROID,
     .before = "server cut 19 3",
     .during = "click \"Reconnect\"; until descTxt Restore Transactions",
     .paid = true,
     .results = {}},
    {.name = "ConnectionLostAtTheThanks",
     .platform = ANDROID,
     .during = "expect descTxt Thank you; server drop",
     .paid = true,
     .results = {}},
    {.name = "ProgramEnded",
     .platform = ANDROID,
     .before = "server silence on",
     .during = "wait 1000; restart platform=1; server silence off; login veteran",
     .paid = true,
     .results = {}},
    {.name = "Standalone",
     .platform = AppInfo::PLATFORM_STANDALONE,
     .during = "expect descTxt Thank you",
     .paid = true,
     .results = {true}},
    {.name = "Portal",
     .platform = AppInfo::PLATFORM_KONGREGATE,
     .during = "wait 2000; gone descTxt; expect descTxt Thank you",
     .paid = true,
     .results = {true}},
    {.name = "Canvas",
     .platform = AppInfo::PLATFORM_FACEBOOK,
     .during = "expect descTxt Thank you",
     .paid = true,
     .results = {true}},
    {.name = "WebCancelled",
     .platform = WEB,
     .before = "device store cancel",
     .during = "wait 1000; gone descTxt",
     .paid = false,
     .results = {false}},
    {.name = "WebServerRefuses",
     .platform = WEB,
     .before = "server refuse 151 19 6",
     .during = "until descTxt next time",
     .paid = true,
     .results = {false}},
    {.name = "WebVerdictLost",
     .platform = WEB,
     .before = "server cut 19 6",
     .during = "expect \"Reconnect\"",
     .paid = true,
     .results = {}},
    {.name = "WebPageNeverAnswers",
     .platform = WEB,
     .before = "device store silent",
     .during = "wait 1000; skip 900000",
     .paid = true,
     .results = {false}},
    {.name = "WebConnectionLostWhilePaying",
     .platform = WEB,
     .before = "device store slow",
     .during = "wait 1000; server drop; wait 120000",
     .paid = true,
     .results = {}},
};

class InterruptedPurchase : public TestWithParam<Interruption> {
 protected:
  // Starts a purchase, lets the interruption happen, and closes all messages about it.
  void buyWithInterruption() {
    buyer.play(GetParam().before);
    ASSERT_TRUE(buyer.buy());
    buyer.play(GetParam().during);
    buyer.play("device store ok; server silence off");
    buyer.closeWindows();
    EXPECT_EQ(buyer.results, GetParam().results);
  }

  Buyer buyer{GetParam().platform};
};

}  // namespace

// Runs once for each of the interruptions, such as a lost connection. The player receives exactly
// what was paid for, and can go on buying.
TEST_P(InterruptedPurchase, IsCreditedOnceAndNextOneWorks) {
  const int payments = GetParam().paid ? 1 : 0;
  buyWithInterruption();

  buyer.claimPaidItems();
  buyer.expectPaidAndCredited(payments);

  buyer.buySuccessfully();
  buyer.claimPaidItems();  // must not credit anything again
  buyer.expectPaidAndCredited(payments + 1);
}

INSTANTIATE_TEST_SUITE_P(, InterruptedPurchase, ValuesIn(interruptions), PrintToStringParamName());

// The store takes the money, but the server rejects the purchase for now. So the player has already
// paid for the next attempt.
TEST(Purchases, RejectedWebPaymentIsNotChargedAgain) {
  Buyer buyer(WEB);
  refuseNext(buyer.game.server(), BundleDALC::CHECK_WEB, ErrorCode::SERVER_MAINTENANCE);
  buyer.buy();
  buyer.game.until("descTxt", "Nothing is lost");
  buyer.closeWindows();

  buyer.buySuccessfully();

  buyer.expectPaidAndCredited(1);
}

namespace {

// Changes the catalogue, so that the handful of diamonds also contains a pet that doesn't exist.
void addUnknownPetToHandful(localserver::StaticData& data) {
  const std::string diamonds = R"(<item type="currency" id="2" qty="80"/>)";
  const std::string unknownPet = R"(<item type="pet" id="999"/>)";
  const std::string book = Files::read(Files::project("localserver/data/BundleBook.xml"));
  data.put("BundleBook.xml", Util::fillIn(book, diamonds, diamonds + unknownPet));
}

void restoreCatalogue(localserver::StaticData& data) {
  data.put("BundleBook.xml", Files::read(Files::project("localserver/data/BundleBook.xml")));
}

}  // namespace

// The server can't deliver a bundle that contains an unknown pet.
TEST(Purchases, WebPaymentWaitsUntilCatalogueIsCorrected) {
  Buyer buyer(WEB);
  addUnknownPetToHandful(buyer.game.server().data);
  buyer.buy(HANDFUL);
  buyer.closeWindows();
  buyer.reconnect();  // the server tries again at each log-in
  EXPECT_EQ(buyer.uncreditedWebPayments(), 1u);

  restoreCatalogue(buyer.game.server().data);
  buyer.reconnect();

  buyer.expectPaidAndCredited(1);
}

// The store sells the product again only after the game has confirmed the first purchase.
TEST(Purchases, UnconfirmedPurchaseIsNotCreditedAgain) {
  Buyer buyer(ANDROID);
  buyer.buyWithoutConfirming();
  buyer.buy();
  buyer.game.expect("descTxt", "There is a previous purchase");
  buyer.closeWindows();

  buyer.restore();

  buyer.game.expect("descTxt", "Purchase has already been redeemed.");
  buyer.closeWindows();
  buyer.expectPaidAndCredited(1);
}

// The store keeps a purchase until the game confirms it. The server's reply should name the
// transaction, but the name of the product is enough.
TEST(Purchases, AreConfirmedEvenIfReplyNamesNoTransaction) {
  Buyer buyer(ANDROID);
  buyer.play("server silence on");  // the test replies instead
  buyer.buy();
  buyer.game.wait(1000);  // the store takes the money
  EXPECT_EQ(buyer.purchasesHeldByStore(), 1u);

  pushToAll(buyer.game.server(), BundleDALC::VALIDATE_PURCHASE,
            {{EsConstants::PURCHASE_ERROR, Purchase::RETURNCODE_PURCHASE_SUCCEEDED}});
  buyer.game.expect("descTxt", "Thank you");

  EXPECT_EQ(buyer.purchasesHeldByStore(), 0u);
}

// The store holds a receipt that somebody has forged.
TEST(Purchases, ReceiptWithInvalidSignatureIsNotCredited) {
  Buyer buyer(ANDROID);
  const Json forgedReceipt = {{"productId", "gems_2200"},
                              {"orderId", "1"},
                              {"purchaseData", R"({"orderId":"1","productId":"gems_2200"})"},
                              {"signature", "trust me"}};
  buyer.addToStore(forgedReceipt);

  buyer.restore();

  buyer.game.expect("descTxt", "Not a valid purchase.");
  buyer.closeWindows();
  buyer.expectTotals({.payments = 0, .vipPoints = 0});
}

TEST(Purchases, PlayerWhoHasNotPaidReceivesNothing) {
  Playing playing(WEB);

  const ServerObject reply =
      playing.game.as("veteran").ask(BundleDALC::CHECK_WEB, {{EsConstants::BUNDLE_ID, HANDFUL}});

  EXPECT_EQ(reply.getInteger(EsConstants::PURCHASE_ERROR),
            Purchase::RETURNCODE_PURCHASE_DATA_NOT_FOUND);
  EXPECT_FALSE(reply.has(EsConstants::ITEM_LIST));
}

TEST(Purchases, SecondOneHasToWaitForFirst) {
  Buyer buyer(ANDROID);
  buyer.buy(BAG);

  EXPECT_FALSE(buyer.buy(HANDFUL));
  buyer.game.expect("descTxt", "still under way");
  buyer.closeWindows();

  EXPECT_THAT(buyer.results, ElementsAre(true));
  buyer.expectTotals({.payments = 1, .vipPoints = BAG_POINTS});
}

// The store may report late how earlier purchases have ended.
TEST(Purchases, ResultsOfOtherProductDoNotEndPurchase) {
  Buyer buyer(ANDROID);
  buyer.setService("store", "silent");
  buyer.buy(BAG);

  buyer.storeSays(PURCHASE_FAILED, {{"productId", HANDFUL_PRODUCT}});
  buyer.storeSays(PURCHASE_SUCCEEDED, {{"productId", HANDFUL_PRODUCT}});

  buyer.game.expect("descTxt", "arrived late");
  EXPECT_THAT(buyer.results, IsEmpty()) << "the store hasn't sold the bag yet";
}

TEST(Purchases, PaymentWithoutReceiptCanBeRestored) {
  Buyer buyer(ANDROID);
  buyer.setService("store", "silent");
  buyer.buy();
  buyer.storeSays(PURCHASE_SUCCEEDED, {{"productId", HANDFUL_PRODUCT}});  // without a receipt
  buyer.closeWindows();
  EXPECT_EQ(buyer.pointsReceived(), 0);

  buyer.restore();
  buyer.closeWindows();

  buyer.expectPaidAndCredited(1);
}

TEST(Purchases, WebPaymentReportedTwiceCountsOnce) {
  Buyer buyer(WEB);
  localserver::Server& server = buyer.game.server();
  const Receipt receipt =
      charge({{"productId", HANDFUL_PRODUCT}, {"platform", WEB}, {"user", "rowan"}});

  ASSERT_TRUE(localserver::takeWebPayment(server, receipt.text, receipt.signature));
  buyer.reconnect();  // credits the payment
  ASSERT_TRUE(localserver::takeWebPayment(server, receipt.text, receipt.signature));

  EXPECT_EQ(buyer.uncreditedWebPayments(), 0u);
  buyer.expectPaidAndCredited(1);
}

TEST(Purchases, RejectedReceiptDoesNotBlockNextOne) {
  Buyer buyer(ANDROID);
  buyer.payWithoutReceipt(HANDFUL);
  buyer.payWithoutReceipt(BAG);
  refuseNext(buyer.game.server(), BundleDALC::RESTORE_IAP, ErrorCode::SERVER_MAINTENANCE);

  buyer.restore();
  buyer.closeWindows();

  EXPECT_EQ(buyer.pointsReceived(), BAG_POINTS);
  EXPECT_EQ(buyer.purchasesHeldByStore(), 1u) << "the store must keep the handful";
}

// If the game knows that a purchase is unfinished, it opens this window, which then starts by
// itself.
TEST(Purchases, CanBeRestoredWithoutClick) {
  Buyer buyer(ANDROID);
  buyer.payWithoutReceipt();

  const auto window = make<RestoreTransactions>();
  DialogManager::showDialog(window);
  window->forceRestore();
  buyer.closeWindows();

  buyer.expectPaidAndCredited(1);
}

// While the store is out of order, the game can't know whether it holds any purchases.
TEST(Purchases, BrokenStoreIsNotMistakenForEmptyOne) {
  Buyer buyer(ANDROID);
  const std::pair<std::string, std::string> failures[] = {
      {"fail", "out of order"}, {"garbage", "can't be reached"}, {"silent", "can't be reached"}};
  for (const auto& [failure, message] : failures) {
    buyer.setService("billing", failure);
    buyer.restore();
    buyer.game.until("RevampedDialogWindow", message);
    buyer.closeWindows();
  }

  buyer.setService("billing", "ok");
  buyer.restore();
  buyer.game.expect("RevampedDialogWindow", "no purchases");
}

// The game connects to the store again when the shop opens, so the prices are there the next time.
TEST(Purchases, PricesAppearOnceStoreWorksAgain) {
  Playing playing(ANDROID, "billing:fail");
  Driver& game = playing.game;
  game.login("veteran");
  playing.setService("billing", "ok");

  game.click("shopBtn");
  game.expect("descTxt", "prices");  // they aren't available yet
  game.click("RevampedDialogWindow/closeBtn");
  game.click("backBtn");

  game.click("shopBtn");
  game.click("rubiesBtn");
  game.expect("bundle42", "4.99 USD");
}

// The store doesn't say which request it answers, so the prices may be those of an earlier one.
TEST(Purchases, PricesOfOtherProductsAreIgnored) {
  Buyer buyer(ANDROID);
  buyer.setService("billing", "silent");
  buyer.requestPriceOf(BAG_PRODUCT);

  const Json handful = {{"productId", HANDFUL_PRODUCT}}, bag = {{"productId", BAG_PRODUCT}};
  buyer.storeSays(PRICES, {{"validProducts", {handful, bag}}});

  EXPECT_THAT(buyer.pricedProducts, ElementsAre(BAG_PRODUCT));
}

// As a floating-point number, 1.10 * 100 is slightly more than 110.
TEST(Purchases, RevenueIsReportedInWholeCents) {
  Buyer buyer(ANDROID);
  BundleRef bundle = *BundleBook::lookup(HANDFUL);
  bundle.costRef.price = "1.10";

  buyer.buy(bundle);
  buyer.game.wait(4000);  // the game collects its reports for three seconds

  const std::vector<Json> reports = buyer.tracked("direct_purchase");
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(reports[0].at("data"),
            (Json{{"productID", HANDFUL_PRODUCT}, {"realCurrencyAmount", 110}}));
}

TEST(Purchases, RevenueIsReportedToPartners) {
  Buyer buyer(ANDROID);

  buyer.buySuccessfully(HANDFUL);  // costs 0.99 US dollars

  EXPECT_THAT(Buyer::heard(R"(attribution revenue [0.99,"USD"])"), SizeIs(1));
  EXPECT_THAT(Buyer::heard(R"(social purchase ["USD",0.99])"), SizeIs(1));
}

TEST(Purchases, NothingIsCreditedWithoutStore) {
  for (int platform : {AppInfo::PLATFORM_IOS, AppInfo::PLATFORM_STEAM}) {
    Buyer buyer(platform);

    EXPECT_FALSE(buyer.buy());

    buyer.game.expect("descTxt", "no store");
    buyer.closeWindows();
    buyer.expectTotals({.payments = 0, .vipPoints = 0});
  }
}

TEST(Purchases, LocalPlatformGivesItemsForFree) {
  Buyer buyer(LOCAL);
  const int diamonds = buyer.player().credits();

  buyer.buySuccessfully(HANDFUL);

  EXPECT_EQ(buyer.player().credits(), diamonds + HANDFUL_DIAMONDS);
  buyer.expectTotals({.payments = 0, .vipPoints = HANDFUL_POINTS});
}

// On this platform, the game thanks the player immediately. Here, the items arrive four seconds
// later.
TEST(Purchases, LateItemsOfLocalPlatformAreAnnounced) {
  Buyer buyer(LOCAL);
  buyer.play("server lag 4000");
  buyer.buy(BAG);
  buyer.game.expect("descTxt", "Thank you");
  buyer.game.click("RevampedDialogWindow/closeBtn");

  buyer.game.until("VIPIncreasePopup");  // the purchase also raises the player's VIP level
  buyer.game.click("VIPIncreasePopup");

  buyer.game.until("RevampedItemListWindow", std::to_string(BAG_DIAMONDS) + " Diamonds");
}
