#include "model/battle/ExpSplit.h"

#include <algorithm>
#include <numeric>

namespace {

// Experience that is being divided. The pets are indexes of `needs`.
struct Division {
  const std::vector<int>& needs;
  std::vector<int> shares;
  std::vector<int> waiting;  // pets without a share
  int exp;                   // what is left for them

  void satisfyModestPets();
  void divideEvenly();
};

// Gives pets all that they need if this is no more than an equal share. Each of them may leave more
// for the others, so the equal share grows.
void Division::satisfyModestPets() {
  while (!waiting.empty()) {
    const int equalShare = exp / std::ssize(waiting);
    const auto modest =
        std::ranges::find_if(waiting, [&](int pet) { return needs[pet] <= equalShare; });
    if (modest == waiting.end()) return;

    shares[*modest] = std::max(0, needs[*modest]);
    exp -= shares[*modest];
    waiting.erase(modest);
  }
}

// Gives the same to all waiting pets. The remainder of the division goes to the first pet that
// needs all of it. If there is no such pet, the player keeps the remainder.
void Division::divideEvenly() {
  if (waiting.empty()) return;

  const int equalShare = exp / std::ssize(waiting);
  const int remainder = exp % std::ssize(waiting);
  for (int pet : waiting) shares[pet] = equalShare;

  const auto needsRemainder = [&](int pet) { return needs[pet] >= equalShare + remainder; };
  const auto lucky = std::ranges::find_if(waiting, needsRemainder);
  if (lucky != waiting.end()) shares[*lucky] += remainder;
}

}  // namespace

// For example, three pets that need 2, 9 and 9 divide 13 points into 2, 6 and 5.
std::vector<int> splitExp(int exp, const std::vector<int>& needs) {
  std::vector<int> pets(needs.size());
  std::iota(pets.begin(), pets.end(), 0);

  Division division{.needs = needs,
                    .shares = std::vector<int>(needs.size()),
                    .waiting = std::move(pets),
                    .exp = std::max(0, exp)};
  division.satisfyModestPets();
  division.divideEvenly();
  return division.shares;
}
