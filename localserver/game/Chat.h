#pragma once

#include <functional>

#include "localserver/Server.h"

namespace localserver {

// Checks the length of a chat message, the sender's message rate, and whether the sender is muted.
// If everything is allowed, calls `deliver` with the message. Returns null, or the error for a
// muted sender.
Json checkMessage(Session& session, const ServerObject& request,
                  const std::function<void(Json line)>& deliver);

// Deletes the messages between two players who are no longer friends.
void deleteMessages(Server& server, const Player& one, const Player& other);

}  // namespace localserver
