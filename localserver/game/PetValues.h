#pragma once

#include "localserver/Server.h"
#include "localserver/battle/CombatRules.h"

namespace localserver {

// Returns the stats of a pet, as clients show them. If `owner` is given, they include the bonuses
// of the pet's equipment and of the owner's collection.
Stats statsOf(const Server& server, const Json& pet, const Player* owner);
// Returns a single number by which pets can be compared.
int powerOf(const Stats& stats);
// Returns the pet's record for other players, whose clients also need its power and the records of
// its equipment.
Json publicPet(const Server& server, Json pet, const Player& owner);

}  // namespace localserver
