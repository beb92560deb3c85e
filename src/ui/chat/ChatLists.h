#pragma once

#include "dalcs/DataAccess.h"

// The player's list of ignored players, and the moderators' list of muted players.

void showIgnoreList();
void ignore(int charID);
void unignore(int charID);

void refreshMuteList();  // does nothing if the list isn't open
// Returns the options for a moderator's requests. The server's error for a missing permission is
// about guilds, so these options replace its text.
AskOptions asModerator();
