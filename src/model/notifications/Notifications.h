#pragma once

// The reminders that a device shows while the game is in the background. Nothing happens on other
// platforms.
class Notifications {
 public:
  static constexpr int ACTIVE_DELAY = 10;  // seconds of play before leaving schedules anything
  static constexpr int TIME_LIMIT = 300;   // seconds; nothing is scheduled for sooner

  static void init();
  static void sendLocal();
  static void removeLocal();

 private:
  static inline double last_ = 0;  // when the player came, or came back
};
