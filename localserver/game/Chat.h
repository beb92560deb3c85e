#pragma once

#include "localserver/Server.h"

namespace localserver {

// Deletes the messages between two players who are no longer friends.
void deleteMessages(Server& server, const Player& one, const Player& other);

}  // namespace localserver
