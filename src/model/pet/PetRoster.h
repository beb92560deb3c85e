#pragma once

#include "model/pet/PetData.h"

// The pets that can be collected, as things stand for the player, each part in the order in which
// it is shown.
struct PetRoster {
  using Kinds = std::vector<Record<PetRef>>;

  explicit PetRoster(const Character& player);
  void sort(const Character& player);  // again, after pets have grown

  Kinds summonable;  // the highest grade first
  PetList owned;     // one of each kind, the strongest first
  Kinds missing;     // the nearest to its summoning first

  // Whether any pet can be summoned or made stronger.
  static bool hasNews(const Character& player);
};
