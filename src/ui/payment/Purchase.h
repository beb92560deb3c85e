#pragma once

#include <deque>
#include <optional>
#include <set>

#include "model/item/ItemData.h"
#include "model/payment/IPurchase.h"

class DALCEvent;
struct BundleRef;

// What the purchase controller answers.
class PurchaseEvent : public Event {
 public:
  static constexpr Name PURCHASE_READY{"PURCHASE_READY"}, ITEM_DETAILS{"ITEM_DETAILS"},
      INVENTORY_LOADED{"INVENTORY_LOADED"}, PURCHASE_COMPLETE{"PURCHASE_COMPLETE"};

  PurchaseEvent(Name type, bool success) : Event(type), success(success) {}

  bool success;
  std::vector<IAPData> items;        // of ITEM_DETAILS
  std::vector<PurchaseResult> data;  // of INVENTORY_LOADED
  // Of PURCHASE_COMPLETE
  std::optional<ServerObject> esob;  // the reply that decided; none when it never came to one
  std::optional<ItemList> bought;    // what the reply lists, which the player has already
};

// Everything that costs money: the platform's store takes the payment, the game server checks it
// and hands over the goods. The controller shows what goes wrong and keeps the player's record
// right, so a caller only has to show what was bought.
//
// A store forgets a purchase once it is consumed. That is why nothing is consumed before the server
// has credited it or refused it for good: whatever is cut off earlier can be restored.
//
// Each handler runs once, maybe within the call, and may take a PurchaseEvent&.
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
  // At each log-in. Starts the store, the first time, which then raises PURCHASE_READY here.
  void init();
  static bool hasStore();  // on this platform

  void getItemDetails(const std::vector<std::string>& productIDs, const Object* owner,
                      Handler done);
  // After a success `done` waits until the player has closed the thanks. False, and no `done`,
  // while another purchase is under way or where there is no store.
  bool buyIAP(const BundleRef& bundle, const Object* owner, Handler done);

  bool pendingPurchases() const { return purchase_->pendingPurchases(); }
  // What is paid for and not yet credited.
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
  void onReady(PurchaseEventInternal& event);
  void onDetails(PurchaseEventInternal& event);
  void onInventory(PurchaseEventInternal& event);
  void onStoreResult(PurchaseEventInternal& event);
  void onStoreFailure(const PurchaseEventInternal& event);
  void giveUp();
  void validate(const PurchaseResult& result);
  void onValidated(const PurchaseResult& result, const ServerObject& reply);
  void credit(PurchaseEvent& purchase, const ServerObject& reply);
  void onLocalCredit(DALCEvent& push);
  void onRestored(const PurchaseResult& result, const ServerObject& reply, Caller& caller);
  void refuse(const PurchaseResult& result, const ServerObject& reply, Caller& caller);
  void settle(const std::string& productID, const std::string& price, const ServerObject& reply);
  Ref<Order> endOrder();

  Ref<IPurchase> purchase_;
  bool init_ = false;
  Ref<Order> pending_;
  // A success that the player is reading. The local platform's server tells of the goods unasked,
  // so that they may come a moment later.
  std::weak_ptr<PurchaseEvent> thanked_;
  bool cutOff_ = false;  // the last session ended between a payment and the server's verdict
  // Bundles that are paid for on the web and not yet credited. Its stores would take the money
  // again.
  std::set<int> unconfirmed_;
  Callers forDetails_, forInventory_;  // the store answers in the order of the questions
};
