#pragma once

#include <vector>

#include "runtime/core/Dispatcher.h"

class FriendData;

// Keeps track of unread private messages.
class ChatNotificationManager {
 public:
  // Ids of the characters whose messages are unread. The server also stores this list.
  static inline std::vector<int> missedMessages;

  static void messageReceived(int charID);
  static void markMessagesRead(int charID);

  // Calls the handler when the result of hasUnread() or hasDirectMessageNotification() may change.
  static void watch(const Object* owner, const Handler& handler);
  static bool hasUnread(const FriendData& from);
  static bool hasDirectMessageNotification();

 private:
  // Dispatched on the player's Character when messages from a friend arrive or are read.
  static constexpr Name UNREAD_CHANGE{"UNREAD_CHANGE"};
};
