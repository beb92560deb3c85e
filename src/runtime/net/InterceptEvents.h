#pragma once

#include "runtime/net/MessageSocket.h"

class ServerConnection;

// Tests can set this to intercept the events of new connections, for example to simulate a slow
// network. It receives the connection's event handlers and returns the ones to use instead.
inline std::function<MessageSocket::Events(const ServerConnection&, MessageSocket::Events)>
    interceptEvents;
