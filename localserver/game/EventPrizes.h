#pragma once

#include "localserver/game/EventRun.h"

namespace localserver {

// Returns an event's rewards for a rank and a number of points. A negative rank is a percentage,
// such as -20 for the top 20%.
std::vector<Item> rewardsOf(const pugi::xml_node& event, int rank, int points, int guildPoints = 0);
// Sends the rewards of all finished runs by mail, once for each run.
void settleEvents(Server& server);

}  // namespace localserver
