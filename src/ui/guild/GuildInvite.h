#pragma once

#include <string>

// Invites a player into the guild, and says how it went.
void sendGuildInvite(const std::string& playerID);
