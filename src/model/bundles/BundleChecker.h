#pragma once

#include "runtime/core/Dispatcher.h"

// Keeps the player's purchase counters up to date and knows about the daily free bag.
class BundleChecker {
 public:
  // Whether the free bag waits for the player.
  static bool isFreeBagAvailable();
  // From now on the record of whoever plays takes over every list of counters that the server
  // sends, and a new one is asked for at each midnight. The main screen calls it.
  static void createInternalTimer();
  // Raises event::change when the server has sent new counters.
  static Dispatcher& internalDispatcher();
};
