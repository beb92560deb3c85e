#pragma once

#include <string>
#include <vector>

#include "model/bundles/Bundles.h"
#include "runtime/core/Dispatcher.h"

// The store's record of one purchase. Stores on the web keep none: theirs is empty.
struct PurchaseResult {
  std::string productID{};
  std::string data{}, signature{};  // the receipt, for the server
};

// What a store answers to the purchase controller.
class PurchaseEventInternal : public Event {
 public:
  static constexpr Name PURCHASE_READY{"PURCHASE_READY"}, INVENTORY_LOADED{"INVENTORY_LOADED"},
      ITEM_DETAILS{"ITEM_DETAILS"}, PURCHASE_RESULT{"PURCHASE_RESULT"};

  PurchaseEventInternal(Name type, bool success) : Event(type), success(success) {}

  bool success;
  std::string error;                      // for the player to read
  std::vector<IAPData> items;             // of ITEM_DETAILS
  std::vector<PurchaseResult> inventory;  // of INVENTORY_LOADED
  // Of PURCHASE_RESULT
  PurchaseResult data;
  std::string itemID;  // set for a failure that the server is to hear of
  bool close = true;   // whether a failure ends the purchase for the server
};

// A platform's store. An answer may be raised before the call for it has returned.
class IPurchase : public Dispatcher {
 public:
  virtual bool supported() const = 0;
  virtual void create() = 0;
  // Lists what is paid for and not yet consumed.
  virtual void loadInventory() = 0;
  virtual void getItemDetails(const std::vector<std::string>& productIDs) = 0;
  virtual void buy(const std::string& productID) = 0;
  // After this the store has forgotten the purchase. Takes a product's or a transaction's id.
  virtual void consume(const std::string& id) = 0;
  // Whether it knows of unfinished purchases without being asked.
  virtual bool pendingPurchases() const { return false; }

 protected:
  void answer(PurchaseEventInternal event) { dispatch(event); }
};
