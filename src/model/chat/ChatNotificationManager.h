#pragma once

#include <vector>

#include "runtime/core/Dispatcher.h"

class FriendData;

// Whether anybody waits for the player in the chat.
class ChatNotificationManager {
 public:
  // The character ids of those whose lines wait to be read. The server keeps them, too.
  static inline std::vector<int> missedMessages;

  static void messageReceived(int charID);
  static void markMessagesRead(int charID);

  // Calls whenever one of these two may have another answer.
  static void watch(const Object* owner, const Handler& handler);
  static bool hasUnread(const FriendData& from);
  static bool hasDirectMessageNotification();

 private:
  // Raised on the player when a friend's messages have come or were read.
  static constexpr Name UNREAD_CHANGE{"UNREAD_CHANGE"};
};
