#pragma once

#include "model/payment/IPurchase.h"

class HostPage;
class Portal;

// Payments through the web page or the web portal. On the local platform, all purchases are free.
class DefaultPurchase : public IPurchase {
 public:
  bool supported() const override { return true; }
  void create() override {}
  void loadInventory() override { answer({PurchaseEventInternal::INVENTORY_LOADED, true}); }
  void getItemDetails(const std::vector<std::string>&) override {
    answer({PurchaseEventInternal::ITEM_DETAILS, true});
  }
  void buy(const std::string& productID) override;
  void consume(const std::string&) override {}

 private:
  void openPayment(HostPage& page, const std::string& productID);
  void openFacebookPayment(HostPage& page, const std::string& productID);
  void buyFromPortal(Portal& portal, const std::string& productID);
  void finish(bool success) { answer({PurchaseEventInternal::PURCHASE_RESULT, success}); }
};
