#pragma once

#include "localserver/Server.h"

namespace localserver {

struct BattleTerms;

// The tutorial step for choosing a name. The server marks it as done, because the client doesn't
// report it.
enum { MAIN_RAIL = 1, NAME_STEP = 2 };

// True until the player has completed the main part of the tutorial.
bool inTutorial(Player& player);

// Marks a step as done and notifies the client.
void confirmStep(Session& session, int rail, int step);

// Adapts a battle of the story to the tutorial if the player hasn't completed that part yet.
void adaptToTutorial(BattleTerms& terms, Player& player, int zone, int node);

}  // namespace localserver
