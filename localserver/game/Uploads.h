#pragma once

#include "localserver/Server.h"

// Data files that the staff has uploaded, in place of those of data/, which stay as they are.
//
// Clients get the data before anybody logs in, and no check can tell all that they will choke on.
// So an upload is on trial until somebody has passed the staff log-in with it: it is not stored
// before, and is taken back after three minutes. Who could come so far can also clear it.
namespace localserver {

// At each staff log-in.
void keepUploads(Server& server);

}  // namespace localserver
