#pragma once

#include <vector>

// Whether anybody waits for the player in the chat.
class ChatNotificationManager {
 public:
  // The character ids of those who wrote while the player was away, as the log-in tells them.
  static inline std::vector<int> missedMessages;

  static bool hasDirectMessageNotification();
};
