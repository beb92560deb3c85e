#pragma once

#include "dalcs/DataAccess.h"

// Functions for the player's list of ignored players, and the moderators' list of muted players.

void showIgnoreList();
void ignore(int charID);
void unignore(int charID);

void refreshMuteList();  // does nothing if the list isn't open
// Returns the options for a moderator's requests. They replace the server's error for a missing
// permission, because its text is about guilds.
AskOptions asModerator();
