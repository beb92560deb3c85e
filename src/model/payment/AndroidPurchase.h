/*
 * Declares the calls and event handlers of a store that answers through native events. The public
 * overrides take the requests, and the private handlers receive what comes back. Inventory and
 * purchase each have a handler for failure, while details have one handler for both outcomes.
 */
#pragma once

#include "model/payment/IPurchase.h"

class PurchaseNativeEvent;

// The app store of an Android device.
class AndroidPurchase : public IPurchase {
 public:
  // Names without a value count up from the one before, so ITEM_NOT_OWNED is 8. A name inserted in
  // between would shift those after it.
  enum {
    BILLING_RESPONSE_RESULT_USER_CANCELED = 1,
    BILLING_RESPONSE_RESULT_SERVICE_UNAVAILABLE,
    BILLING_RESPONSE_RESULT_BILLING_UNAVAILABLE,
    BILLING_RESPONSE_RESULT_ITEM_UNAVAILABLE,
    BILLING_RESPONSE_RESULT_DEVELOPER_ERROR,
    BILLING_RESPONSE_RESULT_ERROR,
    BILLING_RESPONSE_RESULT_ALREADY_OWN,
    BILLING_RESPONSE_RESULT_ITEM_NOT_OWNED,
    BILLING_RESPONSE_RESULT_USER_CANCELED_WITH_NO_CREDIT_CARD_SET = -1005,
    BILLING_RESPONSE_RESULT_USER_CANCELED_WITH_OUT_PURCHASING = -1002,
    BILLING_RESPONSE_PAYLOAD_ERROR = -3000
  };

  bool supported() const override;
  void create() override;
  void loadInventory() override;
  void getItemDetails(const std::vector<std::string>& productIDs) override;
  void buy(const std::string& productID) override;
  void consume(const std::string& id) override;

 private:
  void onReady();
  void onDetails(PurchaseNativeEvent& event);
  void onInventory(PurchaseNativeEvent& event);
  void onInventoryFailed(PurchaseNativeEvent& event);
  void onPurchased(PurchaseNativeEvent& event);
  void onPurchaseFailed(PurchaseNativeEvent& event);

  bool running_ = false, wasUnavailable_ = false;
};
