#include "Droskans.h"
#include "dalcs/BundleDALC.h"
#include "localserver/game/Payments.h"
#include "model/bundles/BundleBook.h"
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

// Ids of two bundles of diamonds, which are worth 10 and 50 VIP points.
constexpr int HANDFUL = 41, BAG = 42;
// Statuses of the device's billing service.
constexpr int PURCHASE_SUCCEEDED = 6, PURCHASE_FAILED = 7;

class Buyer : public Playing {
 public:
  explicit Buyer(int platform) : Playing(platform) {
    game.login("veteran");
    pointsBefore_ = player().vipCurrentExperience();
  }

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

  void restore() {
    DialogManager::showDialog(make<RestoreTransactions>());
    game.click("restoreBtn");
  }

  void storeSays(int action, const Json& payload) {
    NativeLayer::Status status("purchase",
                               Json{{"action", action}, {"payload", payload.dump()}}.dump());
    Device::current().native->dispatch(status);
  }

  // Checks that each payment was credited exactly once, and that client and server agree.
  void expectConsistent(int payments, int points) {
    EXPECT_EQ(Simulation::payments(), payments);
    EXPECT_EQ(onServer().value("cha62", 0), pointsBefore_ + points);
    EXPECT_EQ(player().vipCurrentExperience(), pointsBefore_ + points);
    EXPECT_EQ(player().credits(), onServer().at("cha9"));
    EXPECT_EQ(memory().value("owned", Json::array()), Json::array());
  }

  std::vector<bool> ends;

 private:
  int pointsBefore_;
};

struct Cut {
  const char* name;
  int platform;
  const char *before, *during;  // commands before and during the purchase
  bool paid;
  std::vector<bool> ends;  // results that the caller receives
};

void PrintTo(const Cut& cut, std::ostream* to) { *to << cut.name; }

const Cut cuts[] = {
    {"None", 1, "", "expect descTxt Thank you", true, {true}},
    {"Cancelled", 1, "device store cancel", "wait 1000; gone descTxt", false, {false}},
    {"StoreError",
     1,
     "device store fail",
     "expect descTxt code: 6 message: Declined",
     false,
     {false}},
    {"TwoMinutesOfPaying",
     1,
     "device store slow",
     "server silence on; wait 119000; server silence off; expect descTxt Thank you",
     true,
     {true}},
    {"StoreNeverAnswers",
     1,
     "device store silent",
     "wait 1000; skip 900000; expect descTxt nothing is lost",
     true,
     {false}},
    {"StoreAnswersGarbage",
     1,
     "device store garbage",
     "expect descTxt Purchase data not found.",
     true,
     {false}},
    {"ServerRefuses",
     1,
     "server refuse 151 19 3",
     "until descTxt Restore Transactions",
     true,
     {false}},
    {"ServerError",
     1,
     "server silence on",
     R"(wait 1000; server push 19 3 {"pur03": -1}; expect descTxt payment has been taken)",
     true,
     {false}},
    {"NoCode", 1, "server silence on", "wait 1000; server push 19 3", true, {false}},
    {"UnknownCode",
     1,
     "server silence on",
     R"(wait 1000; server push 19 3 {"pur03": 55}; expect descTxt An error occured)",
     true,
     {false}},
    {"ServerSilent", 1, "server silence on", "wait 62000; expect \"Reconnect\"", true, {}},
    {"ConnectionLostWhilePaying",
     1,
     "device store slow",
     "wait 1000; server drop; click \"Reconnect\"; until MenuScreen; wait 120000; expect \"arrived "
     "late\"",
     true,
     {}},
    {"ConnectionLostBeforeTheVerdict", 1, "server silence on", "wait 1000; server drop", true, {}},
    {"VerdictLost",
     1,
     "server cut 19 3",
     "click \"Reconnect\"; until descTxt Restore Transactions",
     true,
     {}},
    {"ConnectionLostAtTheThanks", 1, "", "expect descTxt Thank you; server drop", true, {}},
    {"ProgramEnded",
     1,
     "server silence on",
     "wait 1000; restart platform=1; server silence off; login veteran",
     true,
     {}},

    {"Standalone", 3, "", "expect descTxt Thank you", true, {true}},
    {"Portal", 4, "", "wait 2000; gone descTxt; expect descTxt Thank you", true, {true}},
    {"Canvas", 5, "", "expect descTxt Thank you", true, {true}},
    {"WebCancelled", 6, "device store cancel", "wait 1000; gone descTxt", false, {false}},
    {"WebServerRefuses", 6, "server refuse 151 19 6", "until descTxt next time", true, {false}},
    {"WebVerdictLost", 6, "server cut 19 6", "expect \"Reconnect\"", true, {}},
    {"WebPageNeverAnswers", 6, "device store silent", "wait 1000; skip 900000", true, {false}},
    {"WebConnectionLostWhilePaying",
     6,
     "device store slow",
     "wait 1000; server drop; wait 120000",
     true,
     {}},
};

class InterruptedPurchase : public TestWithParam<Cut> {};

}  // namespace

TEST_P(InterruptedPurchase, IsCreditedOnceAndNextOneWorks) {
  const Cut& cut = GetParam();
  Buyer buyer(cut.platform);
  buyer.play(cut.before);
  ASSERT_TRUE(buyer.buy());
  buyer.play(cut.during);
  buyer.play("device store ok; server silence off");
  buyer.closeWindows();
  EXPECT_EQ(buyer.ends, cut.ends);

  // Phones restore purchases from the store. On the web, they are restored when the player logs in.
  for (int again = 0; again < 2; ++again) {
    cut.platform == 1 ? buyer.restore() : buyer.play("server drop");
    buyer.closeWindows();
    buyer.expectConsistent(cut.paid, 10 * cut.paid);
  }

  buyer.ends.clear();
  ASSERT_TRUE(buyer.buy());
  buyer.game.until("descTxt", "Thank you");
  buyer.closeWindows();
  EXPECT_THAT(buyer.ends, ElementsAre(true));
  buyer.expectConsistent(cut.paid + 1, 10 * (cut.paid + 1));
}

INSTANTIATE_TEST_SUITE_P(, InterruptedPurchase, ValuesIn(cuts), PrintToStringParamName());

TEST(Purchases, RejectedWebPaymentIsNotChargedAgain) {
  Buyer buyer(6);
  buyer.play("server refuse 151 19 6");
  for (const char* told : {"Nothing is lost", "Thank you"}) {
    buyer.buy();
    buyer.game.until("descTxt", told);
    buyer.closeWindows();
  }
  buyer.expectConsistent(1, 10);
}

TEST(Purchases, WebPaymentWaitsUntilItsItemsExist) {
  Buyer buyer(6);
  const std::string diamonds = R"(<item type="currency" id="2" qty="80"/>)";
  localserver::StaticData& data = buyer.game.server().data;
  data.put("BundleBook.xml",
           Util::fillIn(Files::read(Files::project("localserver/data/BundleBook.xml")), diamonds,
                        diamonds + R"(<item type="pet" id="999"/>)"));
  buyer.buy();
  buyer.play("until descTxt Nothing is lost");
  buyer.closeWindows();
  buyer.play("server drop");
  buyer.closeWindows();
  EXPECT_EQ(buyer.onServer().at("_webPayments").size(), 1u);
  data = localserver::StaticData(buyer.game.server().settings.data);
  buyer.play("server drop");
  buyer.closeWindows();
  buyer.expectConsistent(1, 10);
}

TEST(Purchases, CreditedReceiptIsOnlyConsumed) {
  Buyer buyer(1);
  buyer.play("device store silent");
  buyer.buy();
  const Json unconsumed = memory();
  buyer.play("server drop");
  buyer.closeWindows();
  buyer.restore();
  buyer.closeWindows();
  remember([&](Json& memory) { memory = unconsumed; });

  buyer.play("device store ok");
  buyer.buy();
  buyer.play("expect descTxt There is a previous purchase; click \"Close\"");
  buyer.restore();
  buyer.play("expect descTxt Purchase has already been redeemed.");
  buyer.closeWindows();
  buyer.expectConsistent(1, 10);
}

TEST(Purchases, MissingTransactionIsReplacedByProduct) {
  Buyer buyer(1);
  buyer.play("server silence on");
  buyer.buy();
  buyer.play(R"(wait 1000; server push 19 3 {"pur03": 0, "bun07": ""}; expect descTxt Thank you)");
  EXPECT_EQ(memory().at("owned"), Json::array());
}

TEST(Purchases, ReceiptWithInvalidSignatureIsNotCredited) {
  Buyer buyer(1);
  remember([](Json& memory) {
    memory["owned"].push_back({{"productId", "gems_2200"},
                               {"orderId", "1"},
                               {"purchaseData", R"({"orderId":"1","productId":"gems_2200"})"},
                               {"signature", "trust me"}});
  });
  buyer.restore();
  buyer.play("expect descTxt Not a valid purchase.");
  buyer.closeWindows();
  buyer.expectConsistent(0, 0);

  bool answered = false;
  ask(BundleDALC::doCheckWeb(HANDFUL), nullptr, [&](DALCEvent& reply) {
    answered = true;
    EXPECT_FALSE(reply.esob.has("ite4"));
  });
  buyer.game.wait(100);
  EXPECT_TRUE(answered);
}

TEST(Purchases, LateReceiptDoesNotCompleteNextPurchase) {
  Buyer buyer(1);
  buyer.play("device store slow");
  buyer.buy(HANDFUL);
  buyer.play("wait 1000; server drop");
  buyer.closeWindows();
  buyer.buy(BAG);
  EXPECT_FALSE(buyer.buy(HANDFUL));
  buyer.play("expect descTxt still under way; wait 121000");
  buyer.closeWindows();
  EXPECT_THAT(buyer.ends, ElementsAre(true));
  buyer.restore();
  buyer.closeWindows();
  buyer.expectConsistent(2, 60);
}

TEST(Purchases, MessageAboutOtherProductDoesNotEndPurchase) {
  Buyer buyer(1);
  buyer.buy(BAG);
  buyer.storeSays(PURCHASE_FAILED, {{"productId", "gems_80"}, {"errorID", 1}});
  buyer.game.until("descTxt", "Thank you");
  buyer.closeWindows();
  buyer.expectConsistent(1, 50);
}

TEST(Purchases, PaymentWithoutReceiptStaysInStore) {
  Buyer buyer(1);
  buyer.play("device store silent");
  buyer.buy();
  buyer.storeSays(PURCHASE_SUCCEEDED, {{"productId", "gems_80"}});
  buyer.closeWindows();
  // Losing the connection during a restore must neither lose nor double the payment.
  buyer.play("server cut 19 8");
  for (int i = 0; i < 2; ++i) {
    buyer.restore();
    buyer.closeWindows();
  }
  buyer.expectConsistent(1, 10);
}

TEST(Purchases, WebPaymentReportedTwiceCountsOnce) {
  Buyer buyer(6);
  const Receipt receipt = charge({{"productId", "gems_80"}, {"platform", 6}, {"user", "rowan"}});
  const auto tell = [&] {
    ASSERT_TRUE(localserver::takeWebPayment(buyer.game.server(), receipt.text, receipt.signature));
  };
  tell();
  buyer.play("server drop");
  buyer.closeWindows();
  tell();
  EXPECT_THAT(buyer.onServer().at("_webPayments"), IsEmpty());
  buyer.expectConsistent(1, 10);
}

TEST(Purchases, RestoringContinuesAfterAnyAnswer) {
  Buyer buyer(1);
  buyer.play("device store silent");
  for (int bundle : {HANDFUL, BAG}) {
    buyer.buy(bundle);
    buyer.play("server drop");
    buyer.closeWindows();
  }
  buyer.play("server refuse 151 19 8");
  buyer.restore();
  buyer.closeWindows();
  EXPECT_EQ(memory().at("owned").size(), 1u);

  for (const char* mode : {"fail", "garbage", "silent"}) {
    buyer.play(std::string("device billing ") + mode);
    buyer.restore();
    buyer.play("until descTxt; gone \"no purchases\"");
    buyer.closeWindows();
  }
  buyer.play("device billing ok");
  const auto forced = make<RestoreTransactions>();
  DialogManager::showDialog(forced);
  forced->forceRestore();
  buyer.closeWindows();
  buyer.expectConsistent(2, 60);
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
  Buyer buyer(1);
  std::vector<std::string> prices;
  const auto askFor = [&](const char* product) {
    Purchase::instance().getItemDetails({product}, nullptr, [&](PurchaseEvent& details) {
      prices.push_back(details.items.empty() ? "none" : details.items[0].price);
    });
  };
  buyer.play("device billing slow");
  askFor("gems_80");
  buyer.game.wait(110'000);
  askFor("gems_450");
  buyer.play("wait 11000; device billing ok");
  askFor("gems_450");
  buyer.game.wait(1000);
  EXPECT_THAT(prices, ElementsAre("none", "none", "4.99 USD"));
}

TEST(Purchases, RevenueIsReportedInWholeCents) {
  Buyer buyer(1);
  BundleRef bundle = *BundleBook::lookup(HANDFUL);
  bundle.costRef.price = "1.10";
  Purchase::instance().buyIAP(bundle, nullptr, [] {});
  buyer.game.wait(4000);
  ASSERT_EQ(buyer.tracked("direct_purchase").size(), 1u);
  EXPECT_EQ(buyer.tracked("direct_purchase")[0].at("data"),
            (Json{{"productID", "gems_80"}, {"realCurrencyAmount", 110}}));
  buyer.play(
      R"(device heard attribution revenue [1.1,"USD"]; device heard social purchase ["USD",1.1])");
}

TEST(Purchases, NothingIsCreditedWithoutStore) {
  for (int platform : {2, 7}) {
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
