/*
 * Forwards each call straight to the shared DroskansNative object and keeps no state of its own.
 */
#pragma once

#include "extensions/DroskansNative.h"

// Crash reporting on phones.
class Fabric {
 public:
  static void init() { DroskansNative::instance().fabricStart(); }
  static void setUserID(const std::string& id) { DroskansNative::instance().fabricSetUserID(id); }
  static void crash() { DroskansNative::instance().fabricCrash(); }  // for testing
};
