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

// Ids of two bundles of diamonds, and the VIP points that they are worth.
constexpr int HANDFUL = 41, BAG = 42;
constexpr int HANDFUL_POINTS = 10, BAG_POINTS = 50;
// Their ids in the store.
constexpr const char *HANDFUL_PRODUCT = "gems_80", *BAG_PRODUCT = "gems_450";

constexpr int ANDROID = AppInfo::PLATFORM_ANDROID, WEB = AppInfo::PLATFORM_ARMOR_GAMES;

// Statuses of the device's billing service.
constexpr int PURCHASE_SUCCEEDED = 6, PURCHASE_FAILED = 7;

class Buyer : public Playing {
 public:
  explicit Buyer(int platform) : Playing(platform) {
    game.login("veteran");
    pointsBefore_ = player().vipCurrentExperience();
  }

  // Starts a purchase, whose result is added to `ends`. Returns false if it can't start.
  bool buy(int bundle = HANDFUL) {
    return Purchase::instance().buyIAP(*BundleBook::lookup(bundle), nullptr,
                                       [this](PurchaseEvent& end) { ends.push_back(end.success); });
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

  // Sends a message of the device's billing service to the game.
  void storeSays(int action, const Json& payload) {
    const Json message = {{"action", action}, {"payload", payload.dump()}};
    NativeLayer::Status status("purchase", message.dump());
    Device::current().native->dispatch(status);
  }

  // Checks that the player has paid this often and received these VIP points, that client and
  // server agree, and that the store holds no purchase that wasn't credited.
  void expectConsistent(int payments, int points) {
    EXPECT_EQ(Simulation::payments(), payments);
    EXPECT_EQ(onServer().value(EsConstants::CHARACTER_VIP_EXPERIENCE, 0), pointsBefore_ + points);
    EXPECT_EQ(player().vipCurrentExperience(), pointsBefore_ + points);
    EXPECT_EQ(player().credits(), onServer().at(EsConstants::CHARACTER_CREDITS));
    EXPECT_EQ(memory().value("owned", Json::array()), Json::array());
  }

  std::vector<bool> ends;

 private:
  int pointsBefore_;
};

// A purchase that something may interrupt.
struct Cut {
  const char* name;
  int platform;
  const char* before = "";  // commands before the purchase
  const char* during;       // commands after it has started
  bool paid;                // whether the store has taken the money
  std::vector<bool> ends;   // results that the caller receives
};

void PrintTo(const Cut& cut, std::ostream* to) { *to << cut.name; }

const Cut cuts[] = {
    {.name = "None",
     .platform = ANDROID,
     .during = "expect descTxt Thank you",
     .paid = true,
     .ends = {true}},
    {.name = "Cancelled",
     .platform = ANDROID,
     .before = "device store cancel",
     .during = "wait 1000; gone descTxt",
     .paid = false,
     .ends = {false}},
    {.name = "StoreError",
     .platform = ANDROID,
     .before = "device store fail",
     .during = "expect descTxt code: 6 message: Declined",
     .paid = false,
     .ends = {false}},
    {.name = "TwoMinutesOfPaying",
     .platform = ANDROID,
     .before = "device store slow",
     .during = "server silence on; wait 119000; server silence off; expect descTxt Thank you",
     .paid = true,
     .ends = {true}},
    {.name = "StoreNeverAnswers",
     .platform = ANDROID,
     .before = "device store silent",
     .during = "wait 1000; skip 900000; expect descTxt nothing is lost",
     .paid = true,
     .ends = {false}},
    {.name = "StoreAnswersGarbage",
     .platform = ANDROID,
     .before = "device store garbage",
     .during = "expect descTxt Purchase data not found.",
     .paid = true,
     .ends = {false}},
    {.name = "ServerRefuses",
     .platform = ANDROID,
     .before = "server refuse 151 19 3",
     .during = "until descTxt Restore Transactions",
     .paid = true,
     .ends = {false}},
    {.name = "ServerError",
     .platform = ANDROID,
     .before = "server silence on",
     .during =
         R"(wait 1000; server push 19 3 {"pur03": -1}; expect descTxt payment has been taken)",
     .paid = true,
     .ends = {false}},
    {.name = "NoCode",
     .platform = ANDROID,
     .before = "server silence on",
     .during = "wait 1000; server push 19 3",
     .paid = true,
     .ends = {false}},
    {.name = "UnknownCode",
     .platform = ANDROID,
     .before = "server silence on",
     .during = R"(wait 1000; server push 19 3 {"pur03": 55}; expect descTxt An error occured)",
     .paid = true,
     .ends = {false}},
    {.name = "ServerSilent",
     .platform = ANDROID,
     .before = "server silence on",
     .during = "wait 62000; expect \"Reconnect\"",
     .paid = true,
     .ends = {}},
    {.name = "ConnectionLostWhilePaying",
     .platform = ANDROID,
     .before = "device store slow",
     .during = "wait 1000; server drop; click \"Reconnect\"; until MenuScreen; wait 120000; expect "
               "\"arrived late\"",
     .paid = true,
     .ends = {}},
    {.name = "ConnectionLostBeforeTheVerdict",
     .platform = ANDROID,
     .before = "server silence on",
     .during = "wait 1000; server drop",
     .paid = true,
     .ends = {}},
    {.name = "VerdictLost",
     .platform = ANDROID,
     .before = "server cut 19 3",
     .during = "click \"Reconnect\"; until descTxt Restore Transactions",
     .paid = true,
     .ends = {}},
    {.name = "ConnectionLostAtTheThanks",
     .platform = ANDROID,
     .during = "expect descTxt Thank you; server drop",
     .paid = true,
     .ends = {}},
    {.name = "ProgramEnded",
     .platform = ANDROID,
     .before = "server silence on",
     .during = "wait 1000; restart platform=1; server silence off; login veteran",
     .paid = true,
     .ends = {}},
    {.name = "Standalone",
     .platform = AppInfo::PLATFORM_STANDALONE,
     .during = "expect descTxt Thank you",
     .paid = true,
     .ends = {true}},
    {.name = "Portal",
     .platform = AppInfo::PLATFORM_KONGREGATE,
     .during = "wait 2000; gone descTxt; expect descTxt Thank you",
     .paid = true,
     .ends = {true}},
    {.name = "Canvas",
     .platform = AppInfo::PLATFORM_FACEBOOK,
     .during = "expect descTxt Thank you",
     .paid = true,
     .ends = {true}},
    {.name = "WebCancelled",
     .platform = WEB,
     .before = "device store cancel",
     .during = "wait 1000; gone descTxt",
     .paid = false,
     .ends = {false}},
    {.name = "WebServerRefuses",
     .platform = WEB,
     .before = "server refuse 151 19 6",
     .during = "until descTxt next time",
     .paid = true,
     .ends = {false}},
    {.name = "WebVerdictLost",
     .platform = WEB,
     .before = "server cut 19 6",
     .during = "expect \"Reconnect\"",
     .paid = true,
     .ends = {}},
    {.name = "WebPageNeverAnswers",
     .platform = WEB,
     .before = "device store silent",
     .during = "wait 1000; skip 900000",
     .paid = true,
     .ends = {false}},
    {.name = "WebConnectionLostWhilePaying",
     .platform = WEB,
     .before = "device store slow",
     .during = "wait 1000; server drop; wait 120000",
     .paid = true,
     .ends = {}},
};

class InterruptedPurchase : public TestWithParam<Cut> {};

}  // namespace

TEST_P(InterruptedPurchase, IsCreditedOnceAndNextOneWorks) {
  const Cut& cut = GetParam();
  const int payments = cut.paid ? 1 : 0;
  Buyer buyer(cut.platform);
  buyer.play(cut.before);
  ASSERT_TRUE(buyer.buy());
  buyer.play(cut.during);
  buyer.play("device store ok; server silence off");
  buyer.closeWindows();
  EXPECT_EQ(buyer.ends, cut.ends);

  // Restoring a second time must not credit the purchase again.
  for (int attempt = 0; attempt < 2; ++attempt) {
    // Phones restore purchases from the store. On the web, they are restored at the next log-in.
    if (cut.platform == ANDROID)
      buyer.restore();
    else
      buyer.play("server drop");
    buyer.closeWindows();
    buyer.expectConsistent(payments, payments * HANDFUL_POINTS);
  }

  buyer.ends.clear();
  ASSERT_TRUE(buyer.buy());
  buyer.game.until("descTxt", "Thank you");
  buyer.closeWindows();
  EXPECT_THAT(buyer.ends, ElementsAre(true));
  buyer.expectConsistent(payments + 1, (payments + 1) * HANDFUL_POINTS);
}

INSTANTIATE_TEST_SUITE_P(, InterruptedPurchase, ValuesIn(cuts), PrintToStringParamName());

TEST(Purchases, RejectedWebPaymentIsNotChargedAgain) {
  Buyer buyer(WEB);
  refuseNext(buyer.game.server(), BundleDALC::CHECK_WEB, ErrorCode::SERVER_MAINTENANCE);
  buyer.buy();
  buyer.game.until("descTxt", "Nothing is lost");
  buyer.closeWindows();

  buyer.buy();
  buyer.game.until("descTxt", "Thank you");
  buyer.closeWindows();

  buyer.expectConsistent(1, HANDFUL_POINTS);
}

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
  EXPECT_EQ(buyer.onServer().at("_webPayments").size(), 1u);

  data = localserver::StaticData(buyer.game.server().settings.data);  // without the unknown pet
  buyer.reconnect();
  buyer.expectConsistent(1, HANDFUL_POINTS);
}

TEST(Purchases, CreditedReceiptIsOnlyConsumed) {
  Buyer buyer(ANDROID);
  buyer.play("device store silent");
  buyer.buy();
  const Json unconsumed = memory();
  buyer.reconnect();
  buyer.restore();
  buyer.closeWindows();
  // The store still holds the purchase, as if the game had ended before consuming it.
  remember([&](Json& memory) { memory = unconsumed; });

  buyer.play("device store ok");
  buyer.buy();
  buyer.play("expect descTxt There is a previous purchase; click \"Close\"");
  buyer.restore();
  buyer.game.expect("descTxt", "Purchase has already been redeemed.");
  buyer.closeWindows();

  buyer.expectConsistent(1, HANDFUL_POINTS);
}

TEST(Purchases, MissingTransactionIsReplacedByProduct) {
  Buyer buyer(ANDROID);
  buyer.play("server silence on");
  buyer.buy();
  buyer.game.wait(1000);

  pushToAll(buyer.game.server(), BundleDALC::VALIDATE_PURCHASE,
            {{EsConstants::PURCHASE_ERROR, 0}, {EsConstants::BUNDLE_TRANSACTION_ID, ""}});

  buyer.game.expect("descTxt", "Thank you");
  EXPECT_EQ(memory().at("owned"), Json::array());
}

TEST(Purchases, ReceiptWithInvalidSignatureIsNotCredited) {
  Buyer buyer(ANDROID);
  remember([](Json& memory) {
    memory["owned"].push_back({{"productId", "gems_2200"},
                               {"orderId", "1"},
                               {"purchaseData", R"({"orderId":"1","productId":"gems_2200"})"},
                               {"signature", "trust me"}});
  });

  buyer.restore();

  buyer.game.expect("descTxt", "Not a valid purchase.");
  buyer.closeWindows();
  buyer.expectConsistent(0, 0);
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

TEST(Purchases, LateReceiptDoesNotCompleteNextPurchase) {
  Buyer buyer(ANDROID);
  buyer.play("device store slow");  // it takes two minutes
  buyer.buy(HANDFUL);
  buyer.game.wait(1000);
  buyer.reconnect();

  buyer.buy(BAG);
  EXPECT_FALSE(buyer.buy(HANDFUL));
  buyer.game.expect("descTxt", "still under way");
  buyer.game.wait(121'000);
  buyer.closeWindows();
  EXPECT_THAT(buyer.ends, ElementsAre(true));

  buyer.restore();
  buyer.closeWindows();
  buyer.expectConsistent(2, HANDFUL_POINTS + BAG_POINTS);
}

TEST(Purchases, MessageAboutOtherProductDoesNotEndPurchase) {
  Buyer buyer(ANDROID);
  buyer.buy(BAG);

  buyer.storeSays(PURCHASE_FAILED, {{"productId", HANDFUL_PRODUCT}, {"errorID", 1}});

  buyer.game.until("descTxt", "Thank you");
  buyer.closeWindows();
  buyer.expectConsistent(1, BAG_POINTS);
}

TEST(Purchases, PaymentWithoutReceiptCanBeRestoredAfterLostConnection) {
  Buyer buyer(ANDROID);
  buyer.play("device store silent");
  buyer.buy();
  buyer.storeSays(PURCHASE_SUCCEEDED, {{"productId", HANDFUL_PRODUCT}});
  buyer.closeWindows();

  dropNextReply(buyer.game.server(), BundleDALC::RESTORE_IAP);
  buyer.restore();
  buyer.closeWindows();
  buyer.restore();
  buyer.closeWindows();

  buyer.expectConsistent(1, HANDFUL_POINTS);
}

TEST(Purchases, WebPaymentReportedTwiceCountsOnce) {
  Buyer buyer(WEB);
  localserver::Server& server = buyer.game.server();
  const Receipt receipt =
      charge({{"productId", HANDFUL_PRODUCT}, {"platform", WEB}, {"user", "rowan"}});

  ASSERT_TRUE(localserver::takeWebPayment(server, receipt.text, receipt.signature));
  buyer.reconnect();  // credits the payment
  ASSERT_TRUE(localserver::takeWebPayment(server, receipt.text, receipt.signature));

  EXPECT_THAT(buyer.onServer().at("_webPayments"), IsEmpty());
  buyer.expectConsistent(1, HANDFUL_POINTS);
}

// Pays for both bundles without receiving them.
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

  buyer.restore();
  buyer.closeWindows();
  EXPECT_EQ(memory().at("owned").size(), 1u);

  const auto window = make<RestoreTransactions>();
  DialogManager::showDialog(window);
  window->forceRestore();
  buyer.closeWindows();
  buyer.expectConsistent(2, HANDFUL_POINTS + BAG_POINTS);
}

TEST(Purchases, FailedRestoreDoesNotClaimThatThereAreNoPurchases) {
  Buyer buyer(ANDROID);
  payWithoutReceipts(buyer);

  for (const std::string mode : {"fail", "garbage", "silent"}) {
    buyer.play("device billing " + mode);
    buyer.restore();
    buyer.play("until descTxt; gone \"no purchases\"");
    buyer.closeWindows();
  }

  buyer.play("device billing ok");
  buyer.restore();
  buyer.closeWindows();
  buyer.expectConsistent(2, HANDFUL_POINTS + BAG_POINTS);
}

TEST(Purchases, UnavailableStoreIsAskedAgain) {
  Buyer buyer(1);
  buyer.play(
      "restart platform=1 switches=billing:fail; login veteran; click shopBtn; "
      "expect descTxt prices; click RevampedDialogWindow/closeBtn; device billing ok; "
      "click backBtn; click shopBtn; click RevampedDialogWindow/closeBtn; click backBtn; "
      "click shopBtn; click rubiesBtn; expect bundle42 4.99 USD");
}

TEST(Purchases, LatePriceIsNotShownForOtherProduct) {
  Buyer buyer(ANDROID);
  std::vector<std::string> prices;
  const auto askForPrice = [&](const char* product) {
    Purchase::instance().getItemDetails({product}, nullptr, [&](PurchaseEvent& details) {
      prices.push_back(details.items.empty() ? "none" : details.items[0].price);
    });
  };
  buyer.play("device billing slow");  // it takes two minutes
  askForPrice(HANDFUL_PRODUCT);
  buyer.game.wait(110'000);
  askForPrice(BAG_PRODUCT);

  buyer.game.wait(11'000);  // the price of the first product arrives
  buyer.play("device billing ok");
  askForPrice(BAG_PRODUCT);
  buyer.game.wait(1000);

  EXPECT_THAT(prices, ElementsAre("none", "none", "4.99 USD"));
}

TEST(Purchases, RevenueIsReportedInWholeCents) {
  Buyer buyer(ANDROID);
  BundleRef bundle = *BundleBook::lookup(HANDFUL);
  bundle.costRef.price = "1.10";

  Purchase::instance().buyIAP(bundle, nullptr, [] {});
  buyer.game.wait(4000);

  const std::vector<Json> reports = buyer.tracked("direct_purchase");
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(reports[0].at("data"),
            (Json{{"productID", HANDFUL_PRODUCT}, {"realCurrencyAmount", 110}}));
  buyer.play(R"(device heard attribution revenue [1.1,"USD"])");
  buyer.play(R"(device heard social purchase ["USD",1.1])");
}

TEST(Purchases, NothingIsCreditedWithoutStore) {
  for (int platform : {AppInfo::PLATFORM_IOS, AppInfo::PLATFORM_STEAM}) {
    Buyer buyer(platform);

    EXPECT_FALSE(buyer.buy());

    buyer.game.expect("descTxt", "no store");
    buyer.closeWindows();
    buyer.expectConsistent(0, 0);
  }
}

TEST(Purchases, LocalPlatformGivesItemsForFree) {
  Buyer buyer(0);
  const int before = buyer.player().credits();
  buyer.play("click shopBtn; click rubiesBtn; click bundle41; click buyBtn");
  buyer.play("expect descTxt Thank you");
  EXPECT_EQ(buyer.player().vipCurrentExperience(), 10);  // the purchase is complete
  buyer.play("click RevampedDialogWindow/closeBtn");
  buyer.play(
      "until continueBtn; click continueBtn; click VIPIncreasePopup; click "
      "RevampedBundlePopup/closeBtn");
  EXPECT_EQ(buyer.player().credits(), before + 80);

  // On a slow connection, the thank-you message appears before the diamonds arrive. The 459
  // diamonds include a bonus of nine for VIP 1.
  buyer.play(
      "server lag 4000; click bundle42; click buyBtn; until descTxt Thank you; "
      "click RevampedDialogWindow/closeBtn; until VIPIncreasePopup; click VIPIncreasePopup; "
      "until RevampedItemListWindow 459 Diamonds; expect MenuVIPTile 2; "
      "server lag 0; click RevampedItemListWindow/closeBtn; click RevampedBundlePopup/closeBtn");
  EXPECT_EQ(buyer.player().credits(), before + 539);
  buyer.closeWindows();
  buyer.expectConsistent(0, 60);
}
