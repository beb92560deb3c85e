#pragma once

#include "dalcs/DataAccess.h"

// Whom the player does not want to read and, for a moderator, who may not write.

void showIgnoreList();
void ignore(int charID);
void unignore(int charID);

void refreshMuteList();  // if it is open
// For a moderator's requests: the server's one code for a missing right speaks of guilds.
AskOptions asModerator();
