#pragma once

#include "extensions/DroskansNative.h"
#include "runtime/device/Device.h"

class Facebook {
 public:
  // Reports a purchase to the social network's library. `value` is in the currency of the app
  // store.
  static void reportIAP(double value) {
    if (SharingLibrary* library = Device::current().sharing)
      library->logPurchase(DroskansNative::instance().getCurrencyType(), value);
  }
};
