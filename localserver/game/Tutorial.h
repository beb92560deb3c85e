#pragma once

#include "localserver/Server.h"

namespace localserver {

struct BattleTerms;

// The steps of the tutorial that no client reports: what the game itself sees happen.
enum { MAIN_RAIL = 1, NAME_STEP = 2 };

// Until the main rail is complete.
bool inTutorial(Player& player);

// Marks a step as done and tells the client.
void confirmStep(Session& session, int rail, int step);

// Makes the battle of a node in the story one of the tutorial's, if it is that for the player.
void teachIn(BattleTerms& terms, Player& player, int zone, int node);

}  // namespace localserver
