/*
 * Records who sent unread messages and tells listeners on the player's Character about changes.
 * Reading a friend's messages also updates the server's list.
 */
#include "model/chat/ChatNotificationManager.h"

#include <algorithm>

#include "dalcs/ChatDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/friend/FriendData.h"

void ChatNotificationManager::messageReceived(int charID) {
  // Adds one entry per message, so an id can occur several times. markMessagesRead() removes them
  // all together.
  missedMessages.push_back(charID);
  player().dispatch(UNREAD_CHANGE);
}

void ChatNotificationManager::markMessagesRead(int charID) {
  const bool wasUnread = std::erase(missedMessages, charID) > 0;
  // Skips the request if there was nothing to remove.
  if (wasUnread) ChatDALC::removeFriendFromMissedMessages(charID);
  player().dispatch(UNREAD_CHANGE);
}

void ChatNotificationManager::watch(const Object* owner, const Handler& handler) {
  for (Name change : {CharacterEvent::REQUEST_CHANGE, CharacterEvent::FRIEND_CHANGE, UNREAD_CHANGE})
    player().on(change, owner, handler);
}

bool ChatNotificationManager::hasUnread(const FriendData& from) {
  return std::ranges::count(missedMessages, from.charID()) > 0;
}

// Ignores messages from former friends, because the player can't open them.
bool ChatNotificationManager::hasDirectMessageNotification() {
  // Open friend requests light up the notification too, even without unread messages.
  if (!player().requests().empty()) return true;

  const auto isUnread = [](const Ref<FriendData>& each) { return hasUnread(*each); };
  return std::ranges::any_of(player().friends(), isUnread);
}
