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
  int (Character::*tickets)() const;
  int (*ticketMax)();
  int (Character::*ticketSeconds)() const;
  Name ticketSecondsChange;
  const char* banner;  // file name
};
