#include "model/pet/PetRoster.h"

#include <algorithm>

#include "model/battlefield/BattlefieldUnitBook.h"
#include "model/character/Character.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetUpgrades.h"

namespace {

// Sorts a list by a key. std::ranges::stable_sort() would calculate the key again for each
// comparison, which is slow.
template <class T, class Key>
void sortBy(std::vector<T>& list, Key keyOf) {
  struct Entry {
    decltype(keyOf(list.front())) key;
    T item;
  };
  std::vector<Entry> entries;
  for (const T& item : list) entries.push_back({keyOf(item), item});
  std::ranges::stable_sort(entries, {}, &Entry::key);

  list.clear();
  for (Entry& entry : entries) list.push_back(std::move(entry.item));
}

// Returns the share of a pet's price that the player already has in shards.
double summonProgress(const Character& player, const PetRef& kind) {
  const int cost = std::max(PetUpgrades::summonCost(kind), 1);
  return double(PetUpgrades::shardsHeld(player, kind)) / cost;
}

}  // namespace

PetRoster::PetRoster(const Character& player) {
  for (const Record<PetRef>& kind : PetBook::records()) {
    if (!kind || !kind->visible()) continue;
    if (BattlefieldUnitBook::isBattlefieldUnit(kind->id())) continue;

    if (const Ref<PetData> pet = player.getPetByID(kind->id()))
      owned.push_back(pet);
    else if (PetUpgrades::canSummon(player, *kind))
      summonable.push_back(kind);
    else
      missing.push_back(kind);
  }
  sort(player);
}

void PetRoster::sort(const Character& player) {
  // The negative signs sort the highest values first.
  sortBy(summonable, [](const auto& kind) { return std::pair(-kind->rarityID(), kind->name()); });
  sortBy(owned,
         [](const auto& pet) { return std::pair(-pet->powerlevel(), pet->petRef()->name()); });
  sortBy(missing, [&](const auto& kind) { return -summonProgress(player, *kind); });
}

bool PetRoster::canImproveAny(const Character& player) {
  return std::ranges::any_of(PetBook::records(), [&](const Record<PetRef>& kind) {
    return kind && kind->visible() && PetUpgrades::mayImprove(player, *kind);
  });
}
