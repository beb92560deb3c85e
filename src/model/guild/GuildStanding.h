#pragma once

#include "es/ServerObject.h"

// Returns 1 if the player isn't in a guild, for example as a guest of the story guild.
int playerReputationLevel();
// Returns the gold that a treasury of this level pays the player each day. The amount depends on
// the player's reputation.
int calculateTreasuryGold(int treasuryLevel);
// Updates the date on which the player last collected gold from the treasury, and dispatches
// GUILD_CHANGE.
void noteTreasuryCollect(const ServerObject& message);
