#pragma once

// Schedules the notifications that phones show while the game is in the background. Does nothing on
// other platforms.
class Notifications {
 public:
  // No notifications are scheduled if the player leaves the game within this time, in seconds.
  static constexpr int ACTIVE_DELAY = 10;
  static constexpr int TIME_LIMIT = 300;  // minimum delay of a notification in seconds

  static void init();
  static void sendLocal();
  static void removeLocal();

 private:
  static inline double last_ = 0;  // time when the player last opened or left the game
};
