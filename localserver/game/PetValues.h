#pragma once

#include "localserver/Server.h"
#include "localserver/battle/CombatRules.h"

namespace localserver {

// Returns the stats of a pet, as clients show them. If `owner` is given, they include the bonuses
// of the pet's equipment and of the owner's collection.
Stats statsOf(const Server& server, const Json& pet, const Player* owner);
// Returns the pet's power, a single number for comparing pets.
int powerOf(const Stats& stats);
// Returns the pet's record to show to other players, including its power and equipment.
Json publicPet(const Server& server, Json pet, const Player& owner);

}  // namespace localserver
