#include "model/battle/ExpSplit.h"

#include <algorithm>
#include <numeric>

// Gives every pet an equal share, but never more than it needs.
std::vector<int> splitExp(int exp, const std::vector<int>& needs) {
  std::vector<int> shares(needs.size());
  std::vector<int> open(needs.size());  // indexes of the pets that still wait for their share
  std::iota(open.begin(), open.end(), 0);
  exp = std::max(0, exp);

  // Pets that need no more than an equal share come first, because they leave more for the others.
  while (!open.empty()) {
    const int even = exp / std::ssize(open);
    const auto modest = std::ranges::find_if(open, [&](int pet) { return needs[pet] <= even; });
    if (modest == open.end()) break;
    shares[*modest] = std::max(0, needs[*modest]);
    exp -= shares[*modest];
    open.erase(modest);
  }
  if (open.empty()) return shares;

  // The others share the rest. The remainder of this division goes to the first pet that needs all
  // of it. If there is no such pet, the player keeps the remainder.
  const int even = exp / std::ssize(open);
  int remainder = exp % std::ssize(open);
  for (int pet : open) {
    const bool needsRemainder = needs[pet] >= even + remainder;
    shares[pet] = needsRemainder ? even + remainder : even;
    if (needsRemainder) remainder = 0;
  }
  return shares;
}
