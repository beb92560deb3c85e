#pragma once

#include "localserver/Server.h"
#include "localserver/battle/CombatRules.h"

namespace localserver {

// The stats of a pet's record, as clients show them. With an owner, what the pet wears and the
// owner's collection count.
Stats statsOf(const Server& server, const Json& pet, const Player* owner);
// One number to compare pets by.
int powerOf(const Stats& stats);
// As other players see it: with its power and the pieces that it wears, which only its owner's
// client knows.
Json publicPet(const Server& server, Json pet, const Player& owner);

}  // namespace localserver
