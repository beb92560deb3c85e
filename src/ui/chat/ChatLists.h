#pragma once

#include "dalcs/DataAccess.h"

// Functions for the player's list of ignored players, and the moderators' list of muted players.

void showIgnoreList();
void ignore(int charID);
void unignore(int charID);

void refreshMuteList();  // does nothing if the list isn't open
// Returns options for a moderator's requests. They explain the error if the player isn't allowed to
// mute somebody.
AskOptions moderationOptions();
