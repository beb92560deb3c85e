/*
 * Lets the same code serve both kinds of gauntlet. of() picks a constant record whose function
 * pointers read the current player's tickets when called, so the records hold no values that could
 * become outdated. The functions that build teams take the event type, or whether a place is
 * reserved for the boss, from the record.
 */
#include "model/pvp/GauntletKind.h"

#include <algorithm>

#include "model/bosspvp/BossPvPEventBook.h"
#include "model/character/CurrentPlayer.h"
#include "model/event/EventInfoBook.h"
#include "model/pet/PetTeam.h"
#include "model/variable/VariableBook.h"

const GauntletKind& GauntletKind::of(int eventType) {
  static const GauntletKind plain{.eventType = EventRef::EVENT_TYPE_PVP,
                                  .hasBoss = false,
                                  .defenseTeam = PetTeam::TYPE_DEFENSE,
                                  .tickets = [] { return player().tickets(); },
                                  .ticketMax = [] { return VariableBook::ticketMax(); },
                                  .ticketSeconds = [] { return player().ticketSeconds(); },
                                  .ticketSecondsChange = CharacterEvent::TICKET_SECONDS_CHANGE,
                                  .banner = "orbenixbanner.png"};
  static const GauntletKind titan{.eventType = EventRef::EVENT_TYPE_BOSS_PVP,
                                  .hasBoss = true,
                                  .defenseTeam = PetTeam::TYPE_BOSS_PVP_DEFENSE,
                                  .tickets = [] { return player().bossTickets(); },
                                  .ticketMax = [] { return VariableBook::bossTicketMax(); },
                                  .ticketSeconds = [] { return player().bossTicketSeconds(); },
                                  .ticketSecondsChange = CharacterEvent::BOSS_TICKET_SECONDS_CHANGE,
                                  .banner = "boss_orbenixbanner.png"};
  // Any other event type gets the plain gauntlet, so there is always a result.
  return eventType == titan.eventType ? titan : plain;
}

PetList GauntletKind::withBoss(PetList team) const {
  // The cast gives null if no event is running or if it isn't a BossPvPEventRef. The team is then
  // returned unchanged.
  const auto event = std::dynamic_pointer_cast<const BossPvPEventRef>(
      EventInfoBook::getCurrentEventRef(eventType));
  const Ref<PetData> boss = event ? event->createBoss(team) : nullptr;
  if (boss) team.insert(team.begin(), boss);
  return team;
}

// The player's weakest pets defend until the player has chosen a team.
std::vector<int> GauntletKind::fallbackDefense() const {
  PetList pets = player().pets();
  // Sorts a copy, so the player's own list keeps its order. Pets of equal level stay in that
  // order, which decides who is chosen among them.
  std::ranges::stable_sort(pets, {}, [](const Ref<PetData>& pet) { return pet->level(); });

  int ownPets = VariableBook::petTeamSize();
  if (hasBoss) --ownPets;  // the boss fills one of the places

  std::vector<int> uids;
  for (const Ref<PetData>& pet : pets) {
    // With a team size of 5, this stops at five pets, or at four if there is a boss. A player with
    // fewer pets gets a shorter list, and a limit of 0 or less gives an empty one.
    if (std::ssize(uids) >= ownPets) break;
    uids.push_back(pet->uid());
  }
  return uids;
}
