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

// Statuses of the device's billing service.
constexpr int PURCHASE_SUCCEEDED = 6, PURCHASE_FAILED = 7;

class Buyer : public Playing {
 public:
  explicit Buyer(int platform) : Playing(platform), platform_(platform) {
    game.login("veteran");
    pointsBefore_ = player().vipCurrentExperience();
  }

  // Starts a purchase. Returns false if it can't start. Its result is added to `results`.
  bool buy(int bundle = HANDFUL) {
    const auto onResult = [this](PurchaseEvent& result) { results.push_back(result.success); };
    return Purchase::instance().buyIAP(*BundleBook::lookup(bundle), nullptr, onResult);
  }

  // Buys a bundle while nothing goes wrong.
  void buySuccessfully(int bundle = HANDFUL) {
    ASSERT_TRUE(buy(bundle));
    game.until("descTxt", "Thank you");
    closeWindows();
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
  void recover() {
    if (platform_ == ANDROID)
      restore();
    else
      play("server drop");
    closeWindows();
  }

  // Returns how many purchases the store still holds, because the game hasn't consumed them.
  static std::size_t unconsumed() { return memory().value("owned", Json::array()).size(); }

  // Returns how many web payments the server has received, but not credited yet.
  std::size_t uncreditedWebPayments() { return onServer().at("_webPayments").size(); }

  // Sends a message of the device's billing service to the game.
  void storeSays(int action, const Json& payload) {
    const Json message = {{"action", action}, {"payload", payload.dump()}};
    NativeLayer::Status status("purchase", message.dump());
    Device::current().native->dispatch(status);
  }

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
    EXPECT_EQ(unconsumed(), 0u);
  }

  std::vector<bool> results;  // whether each purchase has succeeded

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

class InterruptedPurchase : public TestWithParam<Interruption> {};

}  // namespace

// Whatever happens, the player receives exactly what was paid for, and can go on buying.
TEST_P(InterruptedPurchase, IsCreditedOnceAndNextOneWorks) {
  const Interruption& interruption = GetParam();
  const int payments = interruption.paid ? 1 : 0;
  Buyer buyer(interruption.platform);

  buyer.play(interruption.before);
  ASSERT_TRUE(buyer.buy());
  buyer.play(interruption.during);
  buyer.play("device store ok; server silence off");
  buyer.closeWindows();
  EXPECT_EQ(buyer.results, interruption.results);

  buyer.recover();
  buyer.expectTotals({.payments = payments, .vipPoints = payments * HANDFUL_POINTS});
  buyer.recover();  // must not credit the purchase again
  buyer.expectTotals({.payments = payments, .vipPoints = payments * HANDFUL_POINTS});

  buyer.results.clear();
  buyer.buySuccessfully();
  EXPECT_THAT(buyer.results, ElementsAre(true));
  buyer.expectTotals({.payments = payments + 1, .vipPoints = (payments + 1) * HANDFUL_POINTS});
}

INSTANTIATE_TEST_SUITE_P(, InterruptedPurchase, ValuesIn(interruptions), PrintToStringParamName());

TEST(Purchases, RejectedWebPaymentIsNotChargedAgain) {
  Buyer buyer(WEB);
  refuseNext(buyer.game.server(), BundleDALC::CHECK_WEB, ErrorCode::SERVER_MAINTENANCE);
  buyer.buy();
  buyer.game.until("descTxt", "Nothing is lost");
  buyer.closeWindows();

  buyer.buySuccessfully();

  buyer.expectTotals({.payments = 1, .vipPoints = HANDFUL_POINTS});
}

// By mistake, the catalogue adds a pet to the bundle that doesn't exist. The server can't deliver
// the bundle until the catalogue is corrected.
TEST(Purchases, WebPaymentWaitsUntilItsItemsExist) {
  Buyer buyer(WEB);
  localserver::StaticData& data = buyer.game.server().data;
  const std::string diamonds = R"(<item type="currency" id="2" qty="80"/>)";
  const std::string unknownPet = R"(<item type="pet" id="999"/>)";
  const std::string book = Files::read(Files::project("localserver/data/BundleBook.xml"));
  data.put("BundleBook.xml", Util::fillIn(book, diamonds, diamonds + unknownPet));

  buyer.buy();
  buyer.game.until("descTxt", "Nothing is lost");
  buyer.closeWindows();
  buyer.reconnect();
  EXPECT_EQ(buyer.uncreditedWebPayments(), 1u);

  data.put("BundleBook.xml", book);
  buyer.reconnect();
  buyer.expectTotals({.payments = 1, .vipPoints = HANDFUL_POINTS});
}

// Buys a bundle that the server credits. Then the store forgets that the game has confirmed this,
// as if the game had ended before it could do so.
void buyWithoutConfirming(Buyer& buyer) {
  buyer.play("device store silent");
  buyer.buy();
  const Json storeBefore = memory();
  buyer.reconnect();
  buyer.recover();  // credits the purchase, and confirms it to the store
  remember([&](Json& store) { store = storeBefore; });
  ASSERT_EQ(buyer.unconsumed(), 1u);
  buyer.play("device store ok");
}

// The store sells the product again only after the game has confirmed the first purchase.
TEST(Purchases, UnconfirmedReceiptIsNotCreditedAgain) {
  Buyer buyer(ANDROID);
  buyWithoutConfirming(buyer);

  buyer.buy();
  buyer.game.expect("descTxt", "There is a previous purchase");
  buyer.closeWindows();
  buyer.restore();
  buyer.game.expect("descTxt", "Purchase has already been redeemed.");
  buyer.closeWindows();

  buyer.expectTotals({.payments = 1, .vipPoints = HANDFUL_POINTS});
}

// The server's answer should name the transaction to consume. Without it, the game names the
// product instead.
TEST(Purchases, PurchaseWithoutTransactionIsConsumedByProduct) {
  Buyer buyer(ANDROID);
  buyer.play("server silence on");
  buyer.buy();
  buyer.game.wait(1000);
  ASSERT_EQ(buyer.unconsumed(), 1u);

  pushToAll(buyer.game.server(), BundleDALC::VALIDATE_PURCHASE,
            {{EsConstants::PURCHASE_ERROR, Purchase::RETURNCODE_PURCHASE_SUCCEEDED},
             {EsConstants::BUNDLE_TRANSACTION_ID, ""}});

  buyer.game.expect("descTxt", "Thank you");
  EXPECT_EQ(buyer.unconsumed(), 0u);
}

// The store holds a receipt that somebody has forged.
TEST(Purchases, ReceiptWithInvalidSignatureIsNotCredited) {
  Buyer buyer(ANDROID);
  const Json forgedReceipt = {{"productId", "gems_2200"},
                              {"orderId", "1"},
                              {"purchaseData", R"({"orderId":"1","productId":"gems_2200"})"},
                              {"signature", "trust me"}};
  remember([&](Json& store) { store["owned"].push_back(forgedReceipt); });

  buyer.restore();

  buyer.game.expect("descTxt", "Not a valid purchase.");
  buyer.closeWindows();
  buyer.expectTotals({.payments = 0, .vipPoints = 0});
}

TEST(Purchases, CheckWithoutWebPaymentGivesNoItems) {
  Buyer buyer(ANDROID);
  bool answered = false;

  ask(BundleDALC::doCheckWeb(HANDFUL), nullptr, [&](DALCEvent& reply) {
    answered = true;
    EXPECT_FALSE(reply.esob.has(EsConstants::ITEM_LIST));
  });
  buyer.game.wait(100);

  EXPECT_TRUE(answered);
}

// The store needs two minutes for each purchase. The connection drops during the first one, so its
// receipt arrives during the second one.
TEST(Purchases, LateReceiptDoesNotCompleteNextPurchase) {
  Buyer buyer(ANDROID);
  buyer.play("device store slow");
  buyer.buy(HANDFUL);
  buyer.game.wait(1000);
  buyer.reconnect();

  buyer.buy(BAG);
  buyer.game.wait(121'000);  // until both receipts have arrived
  buyer.closeWindows();
  EXPECT_THAT(buyer.results, ElementsAre(true));  // only the second purchase has a result

  buyer.recover();  // credits the first purchase
  buyer.expectTotals({.payments = 2, .vipPoints = HANDFUL_POINTS + BAG_POINTS});
}

TEST(Purchases, OtherProductsDoNotDisturbPurchaseUnderWay) {
  Buyer buyer(ANDROID);
  buyer.buy(BAG);

  EXPECT_FALSE(buyer.buy(HANDFUL));
  buyer.storeSays(PURCHASE_FAILED, {{"productId", HANDFUL_PRODUCT}, {"errorID", 1}});

  buyer.game.expect("descTxt", "still under way");
  buyer.closeWindows();  // takes long enough to complete the purchase of the bag
  EXPECT_THAT(buyer.results, ElementsAre(true));
  buyer.expectTotals({.payments = 1, .vipPoints = BAG_POINTS});
}

TEST(Purchases, PaymentWithoutReceiptCanBeRestoredAfterLostConnection) {
  Buyer buyer(ANDROID);
  buyer.play("device store silent");
  buyer.buy();
  buyer.storeSays(PURCHASE_SUCCEEDED, {{"productId", HANDFUL_PRODUCT}});
  buyer.closeWindows();

  dropNextReply(buyer.game.server(), BundleDALC::RESTORE_IAP);
  buyer.recover();
  buyer.recover();

  buyer.expectTotals({.payments = 1, .vipPoints = HANDFUL_POINTS});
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
  buyer.expectTotals({.payments = 1, .vipPoints = HANDFUL_POINTS});
}

// Pays for both bundles without receiving them. The store keeps both receipts.
void payWithoutReceipts(Buyer& buyer) {
  buyer.play("device store silent");
  for (int bundle : {HANDFUL, BAG}) {
    buyer.buy(bundle);
    buyer.reconnect();
  }
}

TEST(Purchases, RestoringContinuesAfterRejectedReceipt) {
  Buyer buyer(ANDROID);
  payWithoutReceipts(buyer);
  refuseNext(buyer.game.server(), BundleDALC::RESTORE_IAP, ErrorCode::SERVER_MAINTENANCE);

  // The server rejects the first receipt for now, and credits the second one.
  buyer.recover();
  EXPECT_EQ(buyer.unconsumed(), 1u);

  // After a log-in, the same window restores the other one without a click.
  const auto window = make<RestoreTransactions>();
  DialogManager::showDialog(window);
  window->forceRestore();
  buyer.closeWindows();
  buyer.expectTotals({.payments = 2, .vipPoints = HANDFUL_POINTS + BAG_POINTS});
}

// While the store doesn't answer properly, the game can't know that there are no purchases.
TEST(Purchases, CanBeRestoredAfterFailuresOfStore) {
  Buyer buyer(ANDROID);
  payWithoutReceipts(buyer);

  for (const std::string mode : {"fail", "garbage", "silent"}) {
    buyer.play("device billing " + mode);
    buyer.restore();
    buyer.play("until descTxt; gone \"no purchases\"");
    buyer.closeWindows();
  }

  buyer.play("device billing ok");
  buyer.recover();
  buyer.expectTotals({.payments = 2, .vipPoints = HANDFUL_POINTS + BAG_POINTS});
}

// Each time the shop opens without prices, the game connects to the store again. The prices are
// there the next time.
TEST(Purchases, UnavailableStoreIsAskedAgain) {
  Playing playing(ANDROID, "billing:fail");
  Driver& game = playing.game;
  game.login("veteran");
  const auto openShopWithoutPrices = [&game] {
    game.click("shopBtn");
    game.expect("descTxt", "prices");
    game.click("RevampedDialogWindow/closeBtn");
    game.click("backBtn");
  };
  openShopWithoutPrices();

  playing.play("device billing ok");
  openShopWithoutPrices();

  game.click("shopBtn");
  game.click("rubiesBtn");
  game.expect("bundle42", "4.99 USD");
}

// The store needs two minutes to send a price, but the game waits only 20 seconds.
TEST(Purchases, LatePriceIsNotShownForOtherProduct) {
  Buyer buyer(ANDROID);
  std::string price;
  const auto askForPriceOf = [&price](const char* product) {
    price = "unknown";
    Purchase::instance().getItemDetails({product}, nullptr, [&price](PurchaseEvent& details) {
      price = details.items.empty() ? "none" : details.items[0].price;
    });
  };
  buyer.play("device billing slow");
  askForPriceOf(HANDFUL_PRODUCT);
  buyer.game.wait(110'000);  // until ten seconds before the price arrives
  ASSERT_EQ(price, "none");

  askForPriceOf(BAG_PRODUCT);
  buyer.game.wait(11'000);  // the price of the first product arrives
  EXPECT_EQ(price, "none");

  buyer.play("device billing ok");
  askForPriceOf(BAG_PRODUCT);
  buyer.game.wait(1000);
  EXPECT_EQ(price, "4.99 USD");
}

// As a floating-point number, 1.10 * 100 is slightly more than 110.
TEST(Purchases, RevenueIsReportedWithoutRoundingErrors) {
  Buyer buyer(ANDROID);
  BundleRef bundle = *BundleBook::lookup(HANDFUL);
  bundle.costRef.price = "1.10";

  Purchase::instance().buyIAP(bundle, nullptr, [] {});
  buyer.game.wait(4000);

  const std::vector<Json> reports = buyer.tracked("direct_purchase");
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(reports[0].at("data"),
            (Json{{"productID", HANDFUL_PRODUCT}, {"realCurrencyAmount", 110}}));  // in cents
  EXPECT_THAT(Buyer::heard(R"(attribution revenue [1.1,"USD"])"), SizeIs(1));
  EXPECT_THAT(Buyer::heard(R"(social purchase ["USD",1.1])"), SizeIs(1));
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

  buyer.buy(HANDFUL);
  buyer.game.expect("descTxt", "Thank you");
  EXPECT_EQ(buyer.player().credits(), diamonds + HANDFUL_DIAMONDS);

  buyer.closeWindows();
  buyer.expectTotals({.payments = 0, .vipPoints = HANDFUL_POINTS});
}

// The game thanks the player immediately, but the items arrive four seconds later.
TEST(Purchases, LateItemsOfLocalPlatformAreAnnounced) {
  Buyer buyer(LOCAL);
  const int diamonds = buyer.player().credits();
  buyer.play("server lag 4000");

  buyer.buy(BAG);
  buyer.game.expect("descTxt", "Thank you");
  buyer.game.click("RevampedDialogWindow/closeBtn");

  buyer.game.until("VIPIncreasePopup");
  buyer.game.click("VIPIncreasePopup");
  buyer.game.until("RevampedItemListWindow", "450 Diamonds");
  EXPECT_EQ(buyer.player().credits(), diamonds + BAG_DIAMONDS);
}
