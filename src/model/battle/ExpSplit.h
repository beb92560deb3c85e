#pragma once

#include <vector>

// Divides a battle's experience among pets. `needs` contains the amount that each pet can still
// receive. Pets that need less than an equal share only receive what they need, and the others
// share the rest. Experience that no pet can receive stays with the player, who can give it to pets
// later.
std::vector<int> splitExp(int exp, const std::vector<int>& needs);
