#pragma once

#include "model/pet/PetData.h"

// All pets that the player has or can collect, divided into groups. Each group is sorted for
// display.
struct PetRoster {
  using Kinds = std::vector<Record<PetRef>>;

  explicit PetRoster(const Character& player);
  void sort(const Character& player);  // call this after pets have been upgraded

  Kinds summonable;  // highest rarity first
  PetList owned;     // one pet of each kind, strongest first
  Kinds missing;     // sorted by how close they are to being summoned

  // Returns true if PetUpgrades::mayImprove() is true for any visible pet. Having enough shards to
  // summon a pet isn't always enough.
  static bool canImproveAny(const Character& player);
};
