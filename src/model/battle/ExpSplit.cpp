#include "model/battle/ExpSplit.h"

#include <algorithm>
#include <numeric>
#include <utility>

std::vector<int> splitExp(int exp, const std::vector<int>& needs) {
  std::vector<int> shares(needs.size()), open(needs.size());
  std::iota(open.begin(), open.end(), 0);
  exp = std::max(0, exp);
  while (!open.empty()) {
    const int even = exp / std::ssize(open);
    const auto full = std::ranges::find_if(open, [&](int pet) { return needs[pet] <= even; });
    if (full == open.end()) {
      int rest = exp % std::ssize(open);
      for (int pet : open)
        shares[pet] = even + (even + rest <= needs[pet] ? std::exchange(rest, 0) : 0);
      break;
    }
    exp -= shares[*full] = std::max(0, needs[*full]);
    open.erase(full);
  }
  return shares;
}
