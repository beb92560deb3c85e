#pragma once

#include "model/character/Character.h"

// All that differs between the gauntlet and the titan gauntlet.
struct GauntletKind {
  static const GauntletKind& of(int eventType);

  // The team behind the boss that it makes in the running event, where there is one.
  std::vector<Ref<PetData>> withBoss(std::vector<Ref<PetData>> team) const;
  // Who defends a player that has not chosen anybody: the pets of the lowest levels.
  std::vector<int> fallbackDefense() const;

  int eventType;
  bool hasBoss;
  int defenseTeam;
  int (Character::*tickets)() const;
  int (*ticketMax)();
  int (Character::*ticketSeconds)() const;
  Name ticketSecondsChange;
  const char* banner;  // a file name
};
