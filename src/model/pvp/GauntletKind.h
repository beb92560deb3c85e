#pragma once

#include "model/character/Character.h"

// The differences between the gauntlet and the titan gauntlet.
struct GauntletKind {
  static const GauntletKind& of(int eventType);

  // If the current event has a boss, adds it to the front of the team.
  std::vector<Ref<PetData>> withBoss(std::vector<Ref<PetData>> team) const;
  // Returns the uids of the player's weakest pets, which defend if the player hasn't chosen a team.
  std::vector<int> fallbackDefense() const;

  int eventType;
  bool hasBoss;
  int defenseTeam;
  // These functions return the current player's values.
  int (*tickets)();
  int (*ticketMax)();
  int (*ticketSeconds)();  // seconds until the next ticket
  Name ticketSecondsChange;
  const char* banner;  // file name
};
