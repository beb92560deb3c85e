/*
 * Builds friends and friend requests from server objects, passing names and guild initials through
 * Util::plainName() on the way.
 */
#include "model/friend/FriendData.h"

#include "es/EsConstants.h"
#include "runtime/display/Events.h"
#include "utility/UntrustedText.h"

using namespace EsConstants;

FriendData::FriendData(const ServerObject& object)
    : charID_(object.getInteger(FRIEND_CHARID)),
      name_(Util::plainName(object.getString(FRIEND_NAME))),
      playerID_(object.getString(CHARACTER_PLAYER_ID)),
      level_(object.getInteger(FRIEND_LEVEL)),
      guildID_(object.getInteger(GUILD_ID)),
      guildInitials_(Util::plainName(object.getString(GUILD_INITIALS, ""))),
      online_(object.getBoolean(FRIEND_ONLINE)) {}

void FriendData::setOnline(bool online) {
  // Listeners may read online(), so the state must change before the event goes out. The event is
  // dispatched even if the state stays the same.
  online_ = online;
  dispatch(event::change);
}

RequestData RequestData::fromEsObject(const ServerObject& object) {
  return {object.getInteger(FRIEND_CHARID), Util::plainName(object.getString(FRIEND_NAME))};
}
