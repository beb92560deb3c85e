#pragma once

#include "localserver/game/EventRun.h"

namespace localserver {

// What an event of a book pays in the end: the tier of the rank (below 0 the best so many per cent)
// and every tier that the points have reached.
std::vector<Item> rewardsOf(const pugi::xml_node& event, int rank, int points, int guildPoints = 0);
// Pays by mail for every run that has ended, once.
void settleEvents(Server& server);

}  // namespace localserver
