#pragma once

#include <deque>
#include <optional>
#include <set>

#include "model/item/ItemData.h"
#include "model/payment/IPurchase.h"

class DALCEvent;
struct BundleRef;

// The event that Purchase dispatches and passes to its callers.
class PurchaseEvent : public Event {
 public:
  static constexpr Name PURCHASE_READY{"PURCHASE_READY"}, ITEM_DETAILS{"ITEM_DETAILS"},
      INVENTORY_LOADED{"INVENTORY_LOADED"}, PURCHASE_COMPLETE{"PURCHASE_COMPLETE"};

  PurchaseEvent(Name type, bool success) : Event(type), success(success) {}

  bool success;
  std::vector<IAPData> items;        // set for ITEM_DETAILS
  std::vector<PurchaseResult> data;  // set for INVENTORY_LOADED
  // The following fields are set for PURCHASE_COMPLETE.
  std::optional<ServerObject> esob;  // the server's reply, if there was one
  std::optional<ItemList> bought;    // items in the reply, which the player has already received
};

// Handles purchases for real money. The platform's store takes the payment, and the game server
// checks it and credits the items. This class shows errors and updates the player's record, so
// callers only have to show what was bought.
//
// Stores forget a purchase once it has been consumed. Purchases are therefore consumed only after
// the server has credited or finally rejected them, so that interrupted ones can be restored.
//
// Each handler is called once, possibly before the function returns, and may take a PurchaseEvent&.
class Purchase : public Dispatcher {
 public:
  enum {
    RETURNCODE_PURCASE_SERVER_ERROR = -1,
    RETURNCODE_PURCHASE_SUCCEEDED,
    RETURNCODE_NOT_VALID_TRANSACTION,
    RETURNCODE_PURCHASE_DATA_NOT_FOUND,
    RETURNCODE_NOT_VALID_PURCHASE,
    RETURNCODE_TRANSACTION_ALREADY_EXISTS = 7,
    RETURNCODE_PURCHASE_FAILED = 9,
    RETURNCODE_PURCHASE_EXPIRED
  };

  static Purchase& instance();
  // Called after each login. The first call starts the store. PURCHASE_READY is dispatched once the
  // store is ready.
  void init();
  static bool hasStore();

  void getItemDetails(const std::vector<std::string>& productIDs, const Object* owner,
                      Handler done);
  // Starts a purchase. After a success, `done` is called when the player closes the confirmation.
  // Returns false and never calls `done` if another purchase is in progress or there is no store.
  bool buyIAP(const BundleRef& bundle, const Object* owner, Handler done);

  bool pendingPurchases() const { return purchase_->pendingPurchases(); }
  // Loads the purchases that have been paid for but not credited yet.
  void loadInventory(const Object* owner, Handler done);
  void restoreIAP(const PurchaseResult& result, const Object* owner, Handler done);

 private:
  template <class T, class... A>
  friend Ref<T> make(A&&... arguments);
  Purchase();
  ~Purchase() override;

  class Caller;
  class Order;
  using Callers = std::deque<Ref<Caller>>;

  void wait(Callers& callers, Name answer, const Object* owner, Handler done);
  void onDisconnect();
  void onReady(PurchaseEventInternal& event);
  void onDetails(PurchaseEventInternal& event);
  void onInventory(PurchaseEventInternal& event);
  void onStoreResult(PurchaseEventInternal& event);
  void onStoreFailure(const PurchaseEventInternal& event);
  bool isAwaited(const std::string& product) const;
  void giveUp();
  void requestPayment();
  void validate(const PurchaseResult& result);
  void acceptFreePurchase(const PurchaseResult& result);
  void askServer(const PurchaseResult& result);
  void onValidated(const PurchaseResult& result, const ServerObject& reply);
  void creditAndConfirm(const Ref<Order>& order, const ServerObject& reply);
  static void onConfirmationClosed(Order& order, const PurchaseEvent& purchase);
  void credit(PurchaseEvent& purchase, const ServerObject& reply);
  void onLocalCredit(DALCEvent& push);
  void creditLate(const ServerObject& reply);
  void onRestored(const PurchaseResult& result, const ServerObject& reply, Caller& caller);
  static std::optional<ItemList> creditRestored(const ServerObject& reply);
  void refuse(const PurchaseResult& result, const ServerObject& reply, Caller& caller);
  void reportAndConsume(const std::string& productID, const std::string& price,
                        const ServerObject& reply);
  Ref<Order> endOrder();

  Ref<IPurchase> purchase_;
  bool storeStarted_ = false;
  Ref<Order> pending_;
  // The event for the purchase whose confirmation is open. Items that arrive in a later push are
  // added to it.
  std::weak_ptr<PurchaseEvent> confirmed_;
  // True if the connection was lost between a payment and its confirmation.
  bool lostAfterPayment_ = false;
  // Ids of the bundles that were paid for on the web but not credited yet. Buying one of them again
  // must not charge the player twice.
  std::set<int> unconfirmed_;
  Callers forDetails_, forInventory_;  // the store answers in the order of the requests
};
