#pragma once

#include "runtime/net/MessageSocket.h"

class ServerConnection;

// Where a test has set it, it is given what a new connection listens to, and gives back what hears
// the socket in its place: a slow line, say.
inline std::function<MessageSocket::Events(const ServerConnection&, MessageSocket::Events)>
    standInLine;
