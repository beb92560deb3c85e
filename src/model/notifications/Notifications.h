#pragma once

// Schedules the notifications that phones show while the game is in the background. Does nothing on
// other platforms.
class Notifications {
 public:
  // If the player leaves the game again within this many seconds, no notifications are scheduled.
  static constexpr int ACTIVE_DELAY = 10;
  static constexpr int TIME_LIMIT = 300;  // minimum delay of a notification in seconds

  static void init();
  static void sendLocal();
  static void removeLocal();

 private:
  static inline double openedOrLeftAt_ = 0;  // time when the player last did either
};
