#include "localserver/game/Progress.h"

namespace localserver {

// Sums up the player's deeds by their kind.
void countProgress(const Server&, Player& player, const Deed& deed) {
  Json& sums = player.state["_deeds"];
  Json& sum = sums[std::to_string(deed.kind)];
  sum = (sum.is_null() ? 0 : sum.get<double>()) + deed.count;
}

}  // namespace localserver
