#pragma once

#include <string>
#include <vector>

#include "model/bundles/Bundles.h"
#include "runtime/core/Dispatcher.h"

// The store's record of a purchase. Web stores leave it empty.
struct PurchaseResult {
  std::string productID{};
  std::string data{}, signature{};  // receipt for the server
};

// The store's response to a call to IPurchase.
class PurchaseEventInternal : public Event {
 public:
  static constexpr Name PURCHASE_READY{"PURCHASE_READY"}, INVENTORY_LOADED{"INVENTORY_LOADED"},
      ITEM_DETAILS{"ITEM_DETAILS"}, PURCHASE_RESULT{"PURCHASE_RESULT"};

  PurchaseEventInternal(Name type, bool success) : Event(type), success(success) {}

  bool success;
  std::string error;                      // message for the player
  std::vector<IAPData> items;             // set for ITEM_DETAILS
  std::vector<PurchaseResult> inventory;  // set for INVENTORY_LOADED
  // The following fields are set for PURCHASE_RESULT.
  PurchaseResult data;
  std::string itemID;  // if set, the failure is reported to the server
  bool close = true;   // whether to close the purchase on the server after a failure
};

// The app store of a platform. Functions may dispatch their answer before they return.
class IPurchase : public Dispatcher {
 public:
  virtual bool supported() const = 0;
  virtual void create() = 0;
  // Requests the purchases that have been paid for but not consumed.
  virtual void loadInventory() = 0;
  virtual void getItemDetails(const std::vector<std::string>& productIDs) = 0;
  virtual void buy(const std::string& productID) = 0;
  // Marks a purchase as completed, so that the store forgets it. `id` is the id of a product or a
  // transaction.
  virtual void consume(const std::string& id) = 0;
  // True if the store reports unfinished purchases by itself.
  virtual bool pendingPurchases() const { return false; }

 protected:
  void answer(PurchaseEventInternal event) { dispatch(event); }
};
