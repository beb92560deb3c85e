#include "model/pet/PetRoster.h"

#include <algorithm>

#include "model/battlefield/BattlefieldUnitBook.h"
#include "model/character/Character.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetUpgrades.h"

namespace {

// Sorts a list by a key. Calculates each key only once, because this can be slow.
template <class T, class Key>
void sortBy(std::vector<T>& list, Key key) {
  std::vector<std::pair<decltype(key(list.front())), T>> keyed;
  for (T& entry : list) keyed.emplace_back(key(entry), entry);
  std::ranges::stable_sort(
      keyed, {}, [](const auto& each) -> const auto& { return each.first; });
  for (std::size_t i = 0; i < list.size(); ++i) list[i] = std::move(keyed[i].second);
}

}  // namespace

PetRoster::PetRoster(const Character& player) {
  for (const Record<PetRef>& kind : PetBook::records()) {
    if (!kind || !kind->visible() || BattlefieldUnitBook::isBattlefieldUnit(kind->id())) continue;
    if (const Ref<PetData> pet = player.getPetByID(kind->id()))
      owned.push_back(pet);
    else
      (PetUpgrades::canSummon(player, *kind) ? summonable : missing).push_back(kind);
  }
  sort(player);
}

void PetRoster::sort(const Character& player) {
  sortBy(summonable, [](const auto& kind) { return std::pair(-kind->rarityID(), kind->name()); });
  sortBy(owned,
         [](const auto& pet) { return std::pair(-pet->powerlevel(), pet->petRef()->name()); });
  sortBy(missing, [&](const auto& kind) {
    return -double(PetUpgrades::shardsHeld(player, *kind)) /
           std::max(PetUpgrades::summonCost(*kind), 1);
  });
}

bool PetRoster::canImproveAny(const Character& player) {
  return std::ranges::any_of(PetBook::records(), [&](const Record<PetRef>& kind) {
    return kind && kind->visible() && PetUpgrades::mayImprove(player, *kind);
  });
}
