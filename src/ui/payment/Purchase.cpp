#include "ui/payment/Purchase.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "dalcs/BundleDALC.h"
#include "model/adjust/AdjustController.h"
#include "model/app/AppInfo.h"
#include "model/bundles/BundleBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/character/Reward.h"
#include "model/error/ErrorCode.h"
#include "model/facebook/Facebook.h"
#include "model/gameanalytics/GameAnalytics.h"
#include "model/lang/LangBook.h"
#include "model/payment/AndroidPurchase.h"
#include "model/payment/DefaultPurchase.h"
#include "model/starterPack/StarterPacks.h"
#include "runtime/device/Device.h"
#include "ui/dialog/DialogManager.h"
#include "ui/item/ItemListWindow.h"
#include "ui/menu/GoodNews.h"
#include "ui/menu/MenuScreen.h"
#include "ui/vip/VIPIncreasePopup.h"
#include "utility/Markup.h"

using namespace EsConstants;

namespace {

// Timeouts in seconds for lists from the store and for payments. During a payment, the player may
// have to look for a credit card.
constexpr double LIST_TIMEOUT = 20, PAYMENT_TIMEOUT = 15 * 60;

// Returns a message if the server has finally rejected the purchase, or null for any other code.
const char* finalRefusal(int code) {
  switch (code) {
    case Purchase::RETURNCODE_NOT_VALID_TRANSACTION:
      return "Not a valid transaction ID.";
    case Purchase::RETURNCODE_PURCHASE_DATA_NOT_FOUND:
      return "Purchase data not found.";
    case Purchase::RETURNCODE_NOT_VALID_PURCHASE:
      return "Not a valid purchase.";
    case Purchase::RETURNCODE_TRANSACTION_ALREADY_EXISTS:
      return "Purchase has already been redeemed.";
    case Purchase::RETURNCODE_PURCHASE_FAILED:
      return "Purchase failed.";
    case Purchase::RETURNCODE_PURCHASE_EXPIRED:
      return "Purchase expired.";
    default:
      return nullptr;
  }
}

// Returns a message that explains how an interrupted purchase will be credited.
std::string explainRecovery() {
  return LangBook::lookupString("payment",
                                AppInfo::isMobile() ? "kept_in_store" : "kept_for_login");
}

int returnCode(const ServerObject& reply) {
  return reply.getInteger(PURCHASE_ERROR, Purchase::RETURNCODE_PURCASE_SERVER_ERROR);
}

bool succeeded(const ServerObject& reply) {
  return !reply.has(ACTION_ERROR) && returnCode(reply) == Purchase::RETURNCODE_PURCHASE_SUCCEEDED;
}

// Returns true if the purchase may still be credited. An error isn't final if the store can still
// send the receipt.
bool isStillOwed(const PurchaseResult& result, const ServerObject& reply) {
  const int code = returnCode(reply);
  const bool isRefused = finalRefusal(code) != nullptr;
  const bool hasReceipt = !result.data.empty();
  if (hasReceipt) return !isRefused;  // a refusal is final, because the server has the receipt

  // A phone's store keeps the receipt until the purchase is consumed.
  if (AppInfo::isMobile()) return true;
  // On the web, the server may not have been told about the payment yet.
  return !isRefused || code == Purchase::RETURNCODE_PURCHASE_DATA_NOT_FOUND;
}

// Explains to the player why a purchase has failed.
std::string reasonOf(const ServerObject& reply) {
  if (const char* message = finalRefusal(returnCode(reply))) return message;
  if (reply.has(ACTION_ERROR)) return ErrorCode::getErrorMessage(reply.getInteger(ACTION_ERROR, 0));
  return "An error occured in the purchase.";
}

template <class T>
T takeFirst(std::deque<T>& queue) {
  T first = std::move(queue.front());
  queue.pop_front();
  return first;
}

PurchaseEvent completion(bool success, const ServerObject& reply) {
  PurchaseEvent event(PurchaseEvent::PURCHASE_COMPLETE, success);
  event.esob = reply;
  return event;
}

// Rounds up, but ignores floating-point errors, so that 1.10 becomes 110 and not 111.
int toCents(double amount) {
  constexpr double error = 1e-6;
  return toInt(std::ceil(amount * 100 - error));
}

// `productID` is empty if the product is unknown.
void reportRevenue(const std::string& productID, const std::string& price) {
  const double amount = toReal(price);
  GameAnalytics::track(GameAnalyticsEventIDs::DIRECT_PURCHASE,
                       {{"productID", productID}, {"realCurrencyAmount", toCents(amount)}});
  AdjustController::trackRevenue(amount);

  const bool isKnown = !productID.empty();
  if (isKnown && AppInfo::isMobile()) Facebook::reportIAP(amount);
}

// Raises and announces the player's VIP level if the reply contains a higher one.
void raiseVIP(Character& player, const ServerObject& reply) {
  const int level = reply.getInteger(CHARACTER_VIP_LEVEL, 0);
  if (level <= player.vipLevel()) return;

  player.setVipLevel(level);
  // Don't show the window immediately, because a slow payment may be credited during a live battle.
  announce(*MenuScreen::current(),
           [level] { return make<VIPIncreasePopup>(level, VIPIncreasePopup::ON_CLICK_ONLY); });
}

// Shows the player what a purchase has brought.
void announceItems(const ServerObject& reply) {
  announce(*MenuScreen::current(), [reply] {
    return RevampedItemListWindow::collected(LangBook::lookupString("general", "purchased"), reply);
  });
}

}  // namespace

// A caller that is waiting for the result of a request.
class Purchase::Caller : public Object {
 public:
  Caller(const Object* owner, Handler done) : owner_(owner), done_(std::move(done)) {}

  void answer(PurchaseEvent event) {
    endBonds();  // ends the timeout
    if (owner_.alive()) done_(event);
  }

 private:
  Bond owner_;
  Handler done_;
};

// A purchase in progress. It continues even if the window that started it is closed.
class Purchase::Order : public Caller {
 public:
  Order(const BundleRef& bundle, const Object* owner, Handler done)
      : Caller(owner, std::move(done)), bundleID(bundle.id), cost(bundle.costRef) {}

  const int bundleID;
  const BundleCostRef cost;
  bool paid = false;  // true once the store has taken the payment
};

Purchase& Purchase::instance() { return Device::service<Purchase>(); }

Purchase::Purchase() : purchase_(make<AndroidPurchase>()) {
  if (!purchase_->supported()) purchase_ = make<DefaultPurchase>();
  purchase_->once(PurchaseEventInternal::PURCHASE_READY, this, &Purchase::onReady);
  purchase_->on(PurchaseEventInternal::ITEM_DETAILS, this, &Purchase::onDetails);
  purchase_->on(PurchaseEventInternal::INVENTORY_LOADED, this, &Purchase::onInventory);
  purchase_->on(PurchaseEventInternal::PURCHASE_RESULT, this, &Purchase::onStoreResult);
  BundleDALC::on(BundleDALCEvent::CHECK_WEB, this, &Purchase::onLocalCredit);
  ServerPlugin::engine().on(event::connectionClosed, this, &Purchase::onDisconnect);
}

Purchase::~Purchase() = default;

void Purchase::onDisconnect() {
  const Ref<Order> order = endOrder();
  if (order) lostAfterPayment_ = order->paid;
}

void Purchase::init() {
  endOrder();  // the order belongs to an earlier session
  unconfirmed_.clear();
  if (!storeStarted_) {
    storeStarted_ = true;
    purchase_->create();
  }

  // On the web, the purchase has already been credited during login.
  if (lostAfterPayment_ && AppInfo::isMobile())
    DialogManager::showError(
        LangBook::lookupString("payment", "payment_cut_off", explainRecovery()));
  lostAfterPayment_ = false;
}

bool Purchase::hasStore() {
  return AppInfo::platform() != AppInfo::PLATFORM_IOS && !AppInfo::isDesktop();
}

void Purchase::onReady(PurchaseEventInternal& event) {
  if (!event.success) DialogManager::showError(LangBook::lookupString("error", "inapp_error"));
  dispatch(PurchaseEvent(PurchaseEvent::PURCHASE_READY, event.success));
}

void Purchase::wait(Callers& callers, Name answer, const Object* owner, Handler done) {
  Caller* caller = callers.emplace_back(make<Caller>(owner, std::move(done)));
  Loop::later(LIST_TIMEOUT, caller, [&callers, caller, answer] {
    std::erase(callers, caller);
    caller->answer({answer, false});
  });
}

void Purchase::getItemDetails(const std::vector<std::string>& productIDs, const Object* owner,
                              Handler done) {
  // If an earlier request has timed out, this one may receive its late answer, because the store
  // doesn't say what it answers. So remove products that weren't requested.
  const auto wasRequested = [productIDs](const IAPData& item) {
    return std::ranges::count(productIDs, item.productID) > 0;
  };
  const auto takeDetails = [wasRequested, done](PurchaseEvent& details) {
    std::erase_if(details.items, std::not_fn(wasRequested));
    done(details);
  };
  wait(forDetails_, PurchaseEvent::ITEM_DETAILS, owner, takeDetails);
  purchase_->getItemDetails(productIDs);
}

void Purchase::onDetails(PurchaseEventInternal& event) {
  if (forDetails_.empty()) return;  // the request has timed out

  PurchaseEvent details(PurchaseEvent::ITEM_DETAILS, event.success);
  details.items = event.items;
  takeFirst(forDetails_)->answer(details);
}

void Purchase::loadInventory(const Object* owner, Handler done) {
  wait(forInventory_, PurchaseEvent::INVENTORY_LOADED, owner, std::move(done));
  purchase_->loadInventory();
}

void Purchase::onInventory(PurchaseEventInternal& event) {
  if (forInventory_.empty()) return;  // the request has timed out

  if (!event.error.empty()) DialogManager::showError(Util::stripHTML(event.error));
  PurchaseEvent inventory(PurchaseEvent::INVENTORY_LOADED, event.success);
  inventory.data = event.inventory;
  takeFirst(forInventory_)->answer(inventory);
}

bool Purchase::buyIAP(const BundleRef& bundle, const Object* owner, Handler done) {
  if (pending_ || !hasStore()) {
    const char* reason = pending_ ? "another_purchase" : "no_store";
    DialogManager::hideLoading();
    DialogManager::showError(LangBook::lookupString("error", reason));
    return false;
  }

  pending_ = make<Order>(bundle, owner, std::move(done));
  if (unconfirmed_.contains(bundle.id)) {
    // The player has already paid, so only ask the server again.
    unconfirmed_.erase(bundle.id);
    validate({});
  } else {
    requestPayment();
  }
  return true;
}

void Purchase::requestPayment() {
  // Use a loading window without a timeout, because the player may need more than a minute to pay.
  DialogManager::hideLoading();
  DialogManager::showLoadingWithoutTimeout();
  Loop::later(PAYMENT_TIMEOUT, pending_, [this] { giveUp(); });

  // Copy the id, because pending_ is already null if the store answers before buy() returns.
  const std::string product = pending_->cost.productID;
  BundleDALC::doStartIAP(product, pending_->bundleID);
  purchase_->buy(product);
}

// Returns the purchase in progress, or null, and makes room for the next one.
Ref<Purchase::Order> Purchase::endOrder() {
  if (pending_) pending_->endBonds();
  return std::exchange(pending_, nullptr);
}

// Called when the store hasn't answered in time.
void Purchase::giveUp() {
  PurchaseEventInternal silence(PurchaseEventInternal::PURCHASE_RESULT, false);
  silence.error = LangBook::lookupString("payment", "payment_no_answer", explainRecovery());
  silence.close = false;
  onStoreFailure(silence);
}

void Purchase::onStoreResult(PurchaseEventInternal& event) {
  if (isAwaited(event.data.productID)) {
    if (event.success)
      validate(event.data);
    else
      onStoreFailure(event);
  } else if (event.success) {
    // This result belongs to an interrupted purchase, which can still be restored.
    DialogManager::showError(LangBook::lookupString("error", "no_bundle", explainRecovery()),
                             {.force = true});
  }
}

// True if the store still has to answer the purchase in progress. Web stores don't name the
// product.
bool Purchase::isAwaited(const std::string& product) const {
  if (!pending_ || pending_->paid) return false;
  return product.empty() || product == pending_->cost.productID;
}

void Purchase::onStoreFailure(const PurchaseEventInternal& event) {
  const Ref<Order> order = endOrder();
  DialogManager::hideLoading();

  const bool mustReport = !event.itemID.empty();  // the store only sets it for unexpected errors
  if (mustReport)
    BundleDALC::doPurchaseError(event.itemID, order->bundleID, event.error, event.data.data,
                                event.data.signature);
  else if (event.close)
    BundleDALC::doCloseIAP(order->cost.productID, order->bundleID);

  if (!event.error.empty()) DialogManager::showError(Util::stripHTML(event.error));
  constexpr bool success = false;
  order->answer({PurchaseEvent::PURCHASE_COMPLETE, success});
}

// Asks the server to check the payment and to credit the items.
void Purchase::validate(const PurchaseResult& result) {
  pending_->paid = true;
  pending_->endBonds();  // ends the timeout

  if (AppInfo::platform() == AppInfo::PLATFORM_LOCAL)
    acceptFreePurchase(result);
  else
    askServer(result);
}

// All purchases are free on the local platform, so there is nothing to check.
void Purchase::acceptFreePurchase(const PurchaseResult& result) {
  DialogManager::hideLoading();
  const ServerObject success =
      ServerObject().setInteger(PURCHASE_ERROR, RETURNCODE_PURCHASE_SUCCEEDED);
  onValidated(result, success);
}

void Purchase::askServer(const PurchaseResult& result) {
  const auto onReply = [this, result](DALCEvent& reply) { onValidated(result, reply.esob); };
  const int bundleID = pending_->bundleID;
  const Request request =
      AppInfo::isWeb() ? BundleDALC::doCheckWeb(bundleID)
                       : BundleDALC::doValidatePurchase(bundleID, result.data, result.signature);
  ask(request, pending_.get(), onReply, {.showError = false, .failed = onReply});
}

// Called with the server's answer to validate().
void Purchase::onValidated(const PurchaseResult& result, const ServerObject& reply) {
  const Ref<Order> order = endOrder();  // not null, because answers without an order are ignored
  if (succeeded(reply)) {
    reportAndConsume(order->cost.productID, order->cost.price, reply);
    creditAndConfirm(order, reply);
    return;
  }

  // Phones don't charge again for a product that hasn't been consumed, but websites do.
  const bool mustNotPayAgain = AppInfo::isWeb() && isStillOwed(result, reply);
  if (mustNotPayAgain) unconfirmed_.insert(order->bundleID);
  refuse(result, reply, *order);
}

// Credits a purchase and tells the player, who then has to close the message.
void Purchase::creditAndConfirm(const Ref<Order>& order, const ServerObject& reply) {
  const auto purchase = std::make_shared<PurchaseEvent>(PurchaseEvent::PURCHASE_COMPLETE, true);
  confirmed_ = purchase;  // onLocalCredit() may add items to it while the message is open
  credit(*purchase, reply);

  DialogManager::tell(LangBook::lookupString("general", "success"),
                      LangBook::lookupString("payment", "payment_success_msg"),
                      Character::current(),
                      [order, purchase] { onConfirmationClosed(*order, *purchase); });
  raiseVIP(player(), reply);
}

// Answers the caller of buyIAP().
void Purchase::onConfirmationClosed(Order& order, const PurchaseEvent& purchase) {
  order.answer(purchase);

  // On the local platform, the new VIP level arrives only after creditAndConfirm(), in a push.
  raiseVIP(player(), *purchase.esob);
  player().checkVIP(*purchase.esob);
}

// Credits the items immediately, because later messages from the server depend on them.
void Purchase::credit(PurchaseEvent& purchase, const ServerObject& reply) {
  purchase.esob = reply;
  purchase.bought = creditPurchase(reply);
  if (reply.has(CHARACTER_VIP_EXPERIENCE))
    player().setVipCurrentExperience(reply.getInteger(CHARACTER_VIP_EXPERIENCE));
  player().starterPacks()->updateFromEsob(reply);
  // The counters of the bundles are null until the server has sent them.
  if (const auto counters = player().bundles()) counters->updateFromEsob(reply);
}

// On the local platform, the items arrive in a push after the purchase has been confirmed.
void Purchase::onLocalCredit(DALCEvent& push) {
  if (AppInfo::platform() != AppInfo::PLATFORM_LOCAL || !succeeded(push.esob)) return;

  if (const std::shared_ptr<PurchaseEvent> confirmed = confirmed_.lock())
    credit(*confirmed, push.esob);  // onConfirmationClosed() does the rest
  else
    creditLate(push.esob);
}

// Credits and shows items that arrive after the player has closed the confirmation.
void Purchase::creditLate(const ServerObject& reply) {
  constexpr bool success = true;
  PurchaseEvent late(PurchaseEvent::PURCHASE_COMPLETE, success);
  credit(late, reply);
  raiseVIP(player(), reply);
  player().checkVIP(reply);
  if (late.bought && !late.bought->empty()) announceItems(reply);
}

void Purchase::restoreIAP(const PurchaseResult& result, const Object* owner, Handler done) {
  const auto caller = make<Caller>(owner, std::move(done));
  const auto onReply = [this, result, caller](DALCEvent& reply) {
    onRestored(result, reply.esob, *caller);
  };
  ask(BundleDALC::doRestoreIAP(result.data, result.signature), this, onReply,
      {.showError = false, .failed = onReply});
}

void Purchase::onRestored(const PurchaseResult& result, const ServerObject& reply, Caller& caller) {
  if (!succeeded(reply)) return refuse(result, reply, caller);

  if (reply.has(ITEM_LIST))
    reportAndConsume(reply.getString(BUNDLE_PRODUCT_ID, ""), reply.getString(BUNDLE_PRICE, ""),
                     reply);

  constexpr bool success = true;
  PurchaseEvent complete = completion(success, reply);
  complete.bought = creditRestored(reply);
  caller.answer(complete);
}

// Updates the player's record, and returns the items in the reply.
std::optional<ItemList> Purchase::creditRestored(const ServerObject& reply) {
  constexpr bool withTotals = false;  // leaves the player's gold and diamonds unchanged
  const std::optional<ItemList> items = creditPurchase(reply, withTotals);
  player().checkVIP(reply);
  player().starterPacks()->updateFromEsob(reply);

  const auto counters = player().bundles();
  const bool isFirstPurchase = counters && !counters->getBundle(reply.getInteger(BUNDLE_ID, 0));
  if (isFirstPurchase) counters->updateFromEsob(reply);
  return items;
}

// Tells the player why a purchase wasn't credited. If the server will never credit it, consumes it,
// so that the store forgets it.
void Purchase::refuse(const PurchaseResult& result, const ServerObject& reply, Caller& caller) {
  if (isStillOwed(result, reply)) {
    DialogManager::showError(LangBook::lookupString("payment", "payment_not_credited",
                                                    reasonOf(reply), explainRecovery()));
  } else {
    DialogManager::showError(reasonOf(reply));
    if (!result.productID.empty()) purchase_->consume(result.productID);
  }
  constexpr bool success = false;
  caller.answer(completion(success, reply));
}

// Reports the revenue of a purchase that the server has credited, and consumes it in the store.
void Purchase::reportAndConsume(const std::string& productID, const std::string& price,
                                const ServerObject& reply) {
  reportRevenue(productID, price);
  if (productID.empty()) return;  // the reply to a restored purchase may not name the product

  // The store finds a purchase by its transaction or by its product.
  const std::string transaction = reply.getString(BUNDLE_TRANSACTION_ID, "");
  purchase_->consume(transaction.empty() ? productID : transaction);
}
