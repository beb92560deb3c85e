/*
 * Picks a way to pay by platform and brings each one to finish(), which dispatches
 * PURCHASE_RESULT. Payments on the web page end in a named callback with JSON, portal payments in
 * a function that receives a bool.
 */
#include "model/payment/DefaultPurchase.h"

#include <nlohmann/json.hpp>

#include "model/app/AppInfo.h"
#include "runtime/core/Loop.h"
#include "runtime/device/Device.h"
#include "utility/UntrustedJson.h"

namespace {

// Only the exact text "completed" counts as paid.
bool isCompleted(const nlohmann::json& result) {
  return UntrustedJson(result)["status"].text() == "completed";
}

}  // namespace

void DefaultPurchase::buy(const std::string& productID) {
  const int platform = AppInfo::platform();
  // The answer is dispatched before buy() returns, so listeners must be added first.
  if (platform == AppInfo::PLATFORM_LOCAL) return finish(true);  // all purchases are free here

  HostPage* page = Device::current().page;
  if (!page) return finish(false);

  if (platform == AppInfo::PLATFORM_STANDALONE || platform == AppInfo::PLATFORM_ARMOR_GAMES)
    openPayment(*page, productID);
  else if (platform == AppInfo::PLATFORM_FACEBOOK)
    openFacebookPayment(*page, productID);
  else if (Portal* portal = AppInfo::kongregate())
    buyFromPortal(*portal, productID);
  else
    finish(false);
}

void DefaultPurchase::openPayment(HostPage& page, const std::string& productID) {
  // Register the handler before the page is called, so that a quick answer already finds it.
  page.expect("onBraintreeResults", this,
              [this](const nlohmann::json& result) { finish(isCompleted(result)); });
  page.call("showBraintree",
            {AppInfo::getBraintreeURL(), AppInfo::platform(), AppInfo::userID(), productID});
}

void DefaultPurchase::openFacebookPayment(HostPage& page, const std::string& productID) {
  page.expect("paymentCallback", this,
              [this](const nlohmann::json& result) { finish(isCompleted(result)); });
  // Name the array, because JSON would turn a list of two texts into an object.
  page.call("showFBPayment", nlohmann::json::array({AppInfo::userID(), productID}));
}

void DefaultPurchase::buyFromPortal(Portal& portal, const std::string& productID) {
  // The portal may answer after this object is gone, so the callback holds it weakly and tests it
  // before use.
  portal.purchaseItems({productID}, [self = Weak(this)](bool success) {
    if (!self) return;
    if (!success) return self->finish(false);

    // Wait a moment, because the portal still has to inform the game server.
    Loop::later(2, self.get(), [self] { self->finish(true); });
  });
}
