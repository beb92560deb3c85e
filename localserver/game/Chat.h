#pragma once

#include <functional>

#include "localserver/Server.h"

namespace localserver {

// Checks the line of a request (its length, the sender's rate and mute) and hands it on as a push
// holds it, with who has sent it. Gives the request's answer: none, or the refusal with its
// details.
Json passLine(Session& session, const ServerObject& request,
              const std::function<void(Json line)>& deliver);

// For those who are friends no more.
void forgetTalk(Server& server, const Player& one, const Player& other);

}  // namespace localserver
