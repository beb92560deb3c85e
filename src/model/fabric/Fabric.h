#pragma once

#include "extensions/DroskansNative.h"

// The crash reports of a device.
class Fabric {
 public:
  static void init() { DroskansNative::instance().fabricStart(); }
  static void setUserID(const std::string& id) { DroskansNative::instance().fabricSetUserID(id); }
  static void crash() { DroskansNative::instance().fabricCrash(); }  // to try them
};
