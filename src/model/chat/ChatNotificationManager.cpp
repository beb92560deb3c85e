#include "model/chat/ChatNotificationManager.h"

#include <algorithm>

#include "model/character/Character.h"
#include "model/character/PlayerSession.h"
#include "model/friend/FriendData.h"

static const bool forgets =
    PlayerSession::onEnd([] { ChatNotificationManager::missedMessages.clear(); });

bool ChatNotificationManager::hasDirectMessageNotification() {
  const Character* player = Character::current();
  return player && (!player->requests().empty() ||
                    std::ranges::any_of(player->friends(), &FriendData::hasMessages) ||
                    !missedMessages.empty());
}
