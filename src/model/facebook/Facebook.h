#pragma once

#include "extensions/DroskansNative.h"
#include "runtime/device/Device.h"

class Facebook {
 public:
  // Tells the social network's library of a purchase, in the currency of the device's store.
  static void reportIAP(double value) {
    if (SharingLibrary* library = Device::current().sharing)
      library->logPurchase(DroskansNative::instance().getCurrencyType(), value);
  }
};
