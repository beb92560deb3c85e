#pragma once

#include "dalcs/DataAccess.h"

// Functions for the player's list of ignored players, and the moderators' list of muted players.

void showIgnoreList();
void ignore(int charID);
void unignore(int charID);

void refreshMuteList();  // does nothing if the list isn't open
// Returns options that show an error if the player isn't a moderator.
AskOptions asModerator();
