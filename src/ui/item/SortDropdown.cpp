/*
 * Offers sort orders in a dropdown, remembers the choice and sorts item lists by it. Each entry
 * carries its whole Order as data, and sorted() reads it back from the selected entry. The choice
 * is saved as an index, so the position of an entry in the list is what gives a saved number its
 * meaning.
 */
#include "ui/item/SortDropdown.h"

#include <algorithm>

#include "Droskans.h"
#include "model/pet/PetStats.h"
#include "model/utility/SaveState.h"

namespace {

std::vector<DropdownObject> entries(std::vector<SortDropdown::Order> orders) {
  using enum ItemSortKey;
  // The later keys break ties: items of the same rarity are ordered by ID, and then by quality.
  orders.push_back({"Rarity", {rarity, id, quality}});
  for (ItemSortKey key : {attack, armor, health, luck}) {
    const int stat = static_cast<int>(key);  // the sort keys of stats have the same values
    orders.push_back({PetStats::getStatName(stat), {key, id, quality}});
  }

  std::vector<DropdownObject> objects;
  for (const SortDropdown::Order& order : orders) objects.push_back({order.label, order});
  return objects;
}

// Returns the values that decide where an item is. Later ones only matter if the earlier ones are
// equal.
std::vector<double> sortValues(const ItemData& item, const SortDropdown::Order& order,
                               const EquipmentData* piece) {
  std::vector<double> values;
  for (ItemSortKey key : order.keys) {
    const double value = itemSortValue(item, key, piece);
    // Sorting always puts the smallest values first, so descending orders negate them: 5 and 3
    // become -5 and -3, and the 5 comes first.
    values.push_back(order.ascending ? value : -value);
  }
  return values;
}

}  // namespace

SortDropdown::SortDropdown(std::vector<Order> first, int (SaveState::*load)() const,
                           void (SaveState::*save)(int))
    : RevampedDropdown("Sort", entries(std::move(first))) {
  // The saved index is set before the listener is added, so restoring it doesn't save it again.
  setIndex((Droskans::SAVE_STATE().*load)());
  on(event::change, this, [this, save] { (Droskans::SAVE_STATE().*save)(selectedIndex()); });
}

ItemList SortDropdown::sorted(const ItemList& items, const EquipmentData* piece) const {
  // The type must be exactly the one that entries() stored, or the cast throws an exception.
  const auto& order = std::any_cast<const Order&>(selectedObject()->data);

  struct Entry {
    std::vector<double> values;
    Ref<ItemData> item;
  };
  // Calculate the values of each item only once.
  std::vector<Entry> entries;
  for (const Ref<ItemData>& item : items)
    entries.push_back({sortValues(*item, order, piece), item});
  // Vectors are compared element by element, so {-4, -9} comes before {-4, -7}. Items whose values
  // are all equal keep their order from `items`.
  std::ranges::stable_sort(entries, {}, &Entry::values);

  ItemList result;
  for (const Entry& entry : entries) result.push_back(entry.item);
  return result;
}
