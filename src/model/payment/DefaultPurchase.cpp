#include "model/payment/DefaultPurchase.h"

#include <nlohmann/json.hpp>

#include "model/app/AppInfo.h"
#include "runtime/core/Loop.h"
#include "runtime/device/Device.h"
#include "utility/UntrustedJson.h"

void DefaultPurchase::buy(const std::string& productID) {
  const int platform = AppInfo::platform();
  HostPage* page = Device::current().page;
  if (platform == AppInfo::PLATFORM_LOCAL || !page)
    return finish(platform == AppInfo::PLATFORM_LOCAL);

  const auto onStatus = [this](const nlohmann::json& result) {
    finish(UntrustedJson(result)["status"].text() == "completed");
  };
  if (platform == AppInfo::PLATFORM_STANDALONE || platform == AppInfo::PLATFORM_ARMOR_GAMES) {
    page->expect("onBraintreeResults", this, onStatus);
    page->call("showBraintree",
               {AppInfo::getBraintreeURL(), platform, AppInfo::userID(), productID});
  } else if (platform == AppInfo::PLATFORM_FACEBOOK) {
    page->expect("paymentCallback", this, onStatus);
    page->call("showFBPayment", nlohmann::json::array({AppInfo::userID(), productID}));
  } else if (Portal* portal = AppInfo::kongregate()) {
    portal->purchaseItems({productID}, [self = Weak(this)](bool success) {
      if (!self) return;
      if (!success) return self->finish(false);
      // Wait a moment, because the portal still has to inform the game server.
      Loop::later(2, self.get(), [self] { self->finish(true); });
    });
  } else {
    finish(false);
  }
}
