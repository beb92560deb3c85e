#pragma once

#include <string>

#include "dalcs/DataAccess.h"

// Waits for the answer to an invitation of some kind, and says on the layer how it went.
void awaitInvitation(const Request& request, const std::string& thanks, int layer);
