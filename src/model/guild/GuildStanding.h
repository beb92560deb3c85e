#pragma once

#include "es/ServerObject.h"

// What the player's donations have earned them at the guild's buildings.

// 1 for a guest of the story guild.
int playerReputationLevel();
// The day's gold from a treasury of that level, as far as the player's reputation goes.
int calculateTreasuryGold(int treasuryLevel);
// Takes over the date of the last collection from a message of the treasury, and tells of it.
void noteTreasuryCollect(const ServerObject& message);
