/*
 * Turns a player's pets into the list offered for a team: offer() first removes pets by filter and
 * by kind, and then sorts the rest by a key built from several values. Nothing is stored between
 * calls, but the cooldown order depends on the server's time at the moment of the call.
 */
#include "model/battle/Roster.h"

#include <algorithm>
#include <tuple>

#include "model/arena/ArenaPlayerInfo.h"
#include "model/pet/PetTypeBook.h"
#include "model/rarity/RarityBook.h"
#include "plugins/ServerPlugin.h"
#include "runtime/core/Text.h"

namespace {

// Ids outside the table let all pets pass, which also keeps the index below in range. One link is
// compared with both rarity and element: filter 2 looks for "2star" and filter 5 for "mundane".
bool passes(const PetRef& pet, int filter) {
  if (filter <= Roster::FILTER_ALL || filter > Roster::FILTER_AIR) return true;
  const std::string_view link = Roster::FILTER_LINKS[filter];
  return (pet.rarityRef() && pet.rarityRef()->link() == link) ||
         (pet.petTypeRef() && pet.petTypeRef()->link() == link);
}

// Returns the value by which pets are sorted. SORT_NAME uses their names instead.
double valueOf(const PetData& pet, int sort) {
  switch (sort) {
    case Roster::SORT_LEVEL:
      return pet.level();
    case Roster::SORT_RARITY:
      return pet.rarity();
    case Roster::SORT_ATTACK:
      return pet.characterStat(PetStats::STAT_ATTACK);
    case Roster::SORT_MAGIC:
      return pet.characterStat(PetStats::STAT_MAGIC);
    case Roster::SORT_ARMOR:
      return pet.characterStat(PetStats::STAT_ARMOR);
    case Roster::SORT_RESIST:
      return pet.characterStat(PetStats::STAT_RESIST);
    case Roster::SORT_HEALTH:
      return pet.characterStat(PetStats::STAT_HEALTH);
    case Roster::SORT_LUCK:
      return pet.characterStat(PetStats::STAT_LUCK);
    // Equal values leave the decision to the name, which comes next in the key of offer().
    case Roster::SORT_NAME:
      return 0;
    case Roster::SORT_RANK:
      return pet.rank();
    case Roster::SORT_FUSION:
      return pet.fusion();
    default:
      // SORT_COOLDOWN ends up here too, as do unknown ids.
      return pet.powerlevel();
  }
}

}  // namespace

// A link that isn't in the table gives a negative index, which is raised to FILTER_ALL, or 0.
int Roster::filterFor(std::string_view link) {
  return std::max<int>(indexOfWord(FILTER_LINKS, link), FILTER_ALL);
}

bool Roster::hasKindOf(const PetList& team, const PetData& pet) {
  return std::ranges::any_of(
      team, [&](const Ref<PetData>& member) { return member && member->petID() == pet.petID(); });
}

// The server's date is divided by 1000 to match the end time, which is in seconds. Without arena
// data, no pet is resting.
double Roster::secondsOfRest(const PetData& pet, const ArenaPlayerInfo* arena) {
  return arena ? arena->getCooldownEndTime(pet.uid()) - ServerPlugin::getDate() / 1000 : 0;
}

PetList Roster::offer(PetList pets, const PetList& team, int filter, int sort,
                      const ArenaPlayerInfo* arena) {
  // `pets` is a copy, so the caller's list keeps its pets. It must not contain null, unlike
  // `team`.
  std::erase_if(pets, [&](const Ref<PetData>& pet) {
    return !passes(*pet->petRef(), filter) || hasKindOf(team, *pet);
  });

  // Tuples are compared by the first value in which they differ, and false is less than true.
  const auto rankOf = [&](const Ref<PetData>& pet) {
    // Only the cooldown order sets this. In all other orders the first value of the key is true
    // for every pet and decides nothing.
    const bool isResting = sort == SORT_COOLDOWN && secondsOfRest(*pet, arena) > 0;
    const bool isReady = !isResting;
    const std::string name = sort == SORT_NAME ? lowerCase(pet->name()) : "";
    return std::tuple(isReady, valueOf(*pet, sort), name, pet->petID(), pet->skinID());
  };
  // All orders are descending, so names run from Z to A.
  std::ranges::stable_sort(pets, std::greater(), rankOf);
  return pets;
}
