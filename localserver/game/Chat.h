#pragma once

#include <functional>

#include "localserver/Server.h"

namespace localserver {

// Checks the length of a chat message, how often the sender writes, and whether they are muted.
// Then passes the message to `deliver` in the format of a push. Returns null, or the error for a
// muted sender.
Json checkMessage(Session& session, const ServerObject& request,
                  const std::function<void(Json line)>& deliver);

// Deletes the messages between two players who are no longer friends.
void deleteMessages(Server& server, const Player& one, const Player& other);

}  // namespace localserver
