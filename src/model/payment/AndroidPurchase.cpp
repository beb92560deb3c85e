/*
 * Connects the game's purchases to the Android store through the native bridge. Requests go out
 * through the bridge, and its events come back to the handlers here, which translate them into a
 * common answer for the rest of the game. create() must run first, because it registers the
 * handlers and opens the connection. Two flags record the state of the connection: running_ lets
 * requests for details through, and wasUnavailable_ permits another attempt to connect.
 */
#include "model/payment/AndroidPurchase.h"

#include "extensions/DroskansNative.h"
#include "model/app/AppInfo.h"
#include "utility/UntrustedJson.h"

namespace {

using Answer = PurchaseEventInternal;

DroskansNative& bridge() { return DroskansNative::instance(); }

// Used for new purchases and for inventory entries, which have the same fields.
PurchaseResult readPurchase(const UntrustedJson& record) {
  return {record["productId"].text(), record["purchaseData"].text(), record["signature"].text()};
}

}  // namespace

bool AndroidPurchase::supported() const { return AppInfo::platform() == AppInfo::PLATFORM_ANDROID; }

void AndroidPurchase::create() {
  using Store = PurchaseNativeEvent;
  // The handlers are registered before paymentCreate, so that they don't miss an event that it
  // triggers immediately.
  bridge().on(Store::SERVICE_READY, this, &AndroidPurchase::onReady);
  bridge().on(Store::SERVICE_UNAVAILABLE, this, [this] {
    // Remembered for getItemDetails, which makes the next attempt to connect.
    wasUnavailable_ = true;
    answer({Answer::PURCHASE_READY, false});
  });
  bridge().on(Store::PRODUCT_DETAILS, this, &AndroidPurchase::onDetails);
  bridge().on(Store::PRODUCT_DETAILS_FAILED, this, [this] {
    answer({Answer::ITEM_DETAILS, false});
  });
  bridge().on(Store::INVENTORY_LOADED, this, &AndroidPurchase::onInventory);
  bridge().on(Store::INVENTORY_LOADED_FAILED, this, &AndroidPurchase::onInventoryFailed);
  bridge().on(Store::PURCHASE_SUCCEEDED, this, &AndroidPurchase::onPurchased);
  bridge().on(Store::PURCHASE_FAILED, this, &AndroidPurchase::onPurchaseFailed);
  bridge().paymentCreate();
}

void AndroidPurchase::loadInventory() { bridge().restoreProducts(); }
void AndroidPurchase::consume(const std::string& id) { bridge().consumeProduct(id); }

void AndroidPurchase::buy(const std::string& productID) {
  // Without a device no purchase starts, so the failure is reported here instead of by a store
  // event.
  if (bridge().hasDevice())
    bridge().buyProduct(productID);
  else
    answer({Answer::PURCHASE_RESULT, false});
}

void AndroidPurchase::getItemDetails(const std::vector<std::string>& productIDs) {
  if (running_) {
    bridge().paymentDetails(productIDs);
    return;
  }

  // Try to connect to the store again, so that it may be available next time.
  if (wasUnavailable_) {
    // Reset before the call, so that a new SERVICE_UNAVAILABLE can set it again. This allows one
    // attempt per failure, however often details are requested meanwhile.
    wasUnavailable_ = false;
    bridge().paymentCreate();
  }
  // This request fails even if the new connection succeeds, so the caller has to ask again.
  answer({Answer::ITEM_DETAILS, false});
}

void AndroidPurchase::onReady() {
  running_ = true;
  answer({Answer::PURCHASE_READY, true});
}

void AndroidPurchase::onDetails(PurchaseNativeEvent& event) {
  const UntrustedJson details = UntrustedJson::parse(event.params);
  // Success doesn't depend on the number of products: an answer with an empty list still succeeds.
  Answer result(Answer::ITEM_DETAILS, details.exists());
  for (const UntrustedJson& product : details["validProducts"].list())
    result.items.push_back(
        {product["productId"].text(), product["title"].text(), product["price"].text()});
  answer(result);
}

void AndroidPurchase::onInventory(PurchaseNativeEvent& event) {
  const UntrustedJson records = UntrustedJson::parse(event.params);
  // An empty list is a success, as for a player who owns nothing. Anything other than a list is a
  // failure.
  Answer result(Answer::INVENTORY_LOADED, records.isList());
  for (const UntrustedJson& record : records.list())
    result.inventory.push_back(readPurchase(record));
  answer(result);
}

void AndroidPurchase::onInventoryFailed(PurchaseNativeEvent& event) {
  Answer result(Answer::INVENTORY_LOADED, false);
  // The text of the event is passed on as it is, without parsing it as JSON.
  result.error = event.params;
  answer(result);
}

void AndroidPurchase::onPurchased(PurchaseNativeEvent& event) {
  Answer result(Answer::PURCHASE_RESULT, true);
  result.data = readPurchase(UntrustedJson::parse(event.params));
  answer(result);
}

void AndroidPurchase::onPurchaseFailed(PurchaseNativeEvent& event) {
  const UntrustedJson failure = UntrustedJson::parse(event.params);
  Answer result(Answer::PURCHASE_RESULT, false);
  // Set before the codes are examined, so each failure names the product if the store did.
  result.data.productID = failure["productId"].text();
  switch (const int code = failure["errorID"].integer()) {
    // When the player cancels, the answer is still a failure, but it has no error text.
    case BILLING_RESPONSE_RESULT_USER_CANCELED:
    case BILLING_RESPONSE_RESULT_USER_CANCELED_WITH_NO_CREDIT_CARD_SET:
    case BILLING_RESPONSE_RESULT_USER_CANCELED_WITH_OUT_PURCHASING:
      break;
    case BILLING_RESPONSE_RESULT_ITEM_UNAVAILABLE:
      result.error = "Can't find item you are trying to purchase.";
      break;
    case BILLING_RESPONSE_RESULT_DEVELOPER_ERROR:
      result.error = "Does not appear you have the permission.";
      break;
    case BILLING_RESPONSE_RESULT_ALREADY_OWN:
      // Only this error changes `close`; the others leave its default.
      result.close = false;
      result.error =
          "There is a previous purchase with this product ID. Please try restoring purchases from "
          "the More button on the Home screen.";
      break;
    // Codes without a case of their own keep their number in the text, so that they can be told
    // apart.
    default:
      result.itemID = result.data.productID;  // reports the unexpected error to the server
      result.error = "code: " + std::to_string(code) + " message: " + failure["error"].text();
  }
  answer(result);
}
