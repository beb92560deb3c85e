#pragma once

#include "runtime/core/Dispatcher.h"

// Keeps the player's purchase counters up to date, and checks for the daily free bag.
class BundleChecker {
 public:
  // Returns true if the player can collect a free bag now.
  static bool isFreeBagAvailable();
  // Starts updating the player's counters from the server's messages, and requests new ones at
  // midnight.
  static void createInternalTimer();
  // Dispatches event::change when the server has sent new counters.
  static Dispatcher& internalDispatcher();
};
