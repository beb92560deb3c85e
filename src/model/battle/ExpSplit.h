#pragma once

#include <vector>

// Shares a battle's experience out among pets, given what each can still take. Those that need less
// than an even share get what they need; the others share the rest, and the first that has room for
// it gets what does not divide. What nobody can take is in no share.
std::vector<int> splitExp(int exp, const std::vector<int>& needs);
