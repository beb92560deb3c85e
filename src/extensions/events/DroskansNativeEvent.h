#pragma once

#include <map>
#include <string>

#include "runtime/core/Dispatcher.h"

// An event from the native code of the device.
class DroskansNativeEvent : public Event {
 public:
  static constexpr Name NOTIFICATION{"notification"}, PUSHTOKEN{"pushtoken"}, GCLOGIN{"gclogin"},
      ACHIEVEMENT_INFO{"achievement_info"}, ADVERTISING{"advertising"}, SONICCLOSED{"sonicclosed"},
      SONICREWARD{"sonicreward"};
  // These events are never dispatched.
  static constexpr Name PURCHASE{"purchase"}, GCCLOSED{"gcclosed"},
      ACHIEVEMENT_SUBMIT{"achievement_submit"}, ACHIEVEMENT_PROGRESS{"achievement_progress"};

  explicit DroskansNativeEvent(Name type, std::string params = "")
      : Event(type), params(std::move(params)) {}

  std::string params;                       // push token, text of a notification, or JSON
  std::map<std::string, std::string> vars;  // other fields of a notification
};

// An answer from the app store of the device.
class PurchaseNativeEvent : public Event {
 public:
  static constexpr Name SERVICE_READY{"service_ready"}, SERVICE_UNAVAILABLE{"service_unavailable"},
      PRODUCT_DETAILS{"product_details"}, PRODUCT_DETAILS_FAILED{"product_details_failed"},
      INVENTORY_LOADED{"inventory_loaded"}, INVENTORY_LOADED_FAILED{"inventory_loaded_failed"},
      PURCHASE_SUCCEEDED{"purchase_succeeded"}, PURCHASE_FAILED{"purchase_failed"},
      CONSUME_SUCCEEDED{"consume_succeeded"}, CONSUME_FAILED{"consume_failed"};
  // These events are never dispatched.
  static constexpr Name PURCHASE_DEFERRED{"purchase_deferred"},
      PURCHASE_RESTORED{"purchase_restored"}, PURCHASE_CANCELLED{"purchase_cancelled"};

  PurchaseNativeEvent(Name type, std::string params) : Event(type), params(std::move(params)) {}

  std::string params;  // unparsed payload
};
