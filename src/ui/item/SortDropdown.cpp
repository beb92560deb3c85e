#include "ui/item/SortDropdown.h"

#include <algorithm>

#include "Droskans.h"
#include "model/pet/PetStats.h"
#include "model/utility/SaveState.h"

namespace {

std::vector<DropdownObject> entries(std::vector<SortDropdown::Order> orders) {
  using enum ItemSortKey;
  orders.push_back({"Rarity", {rarity, id, quality}});
  for (ItemSortKey key : {attack, armor, health, luck}) {
    const int stat = static_cast<int>(key);  // the sort keys of stats have the same values
    orders.push_back({PetStats::getStatName(stat), {key, id, quality}});
  }

  std::vector<DropdownObject> objects;
  for (const SortDropdown::Order& order : orders) objects.push_back({order.label, order});
  return objects;
}

}  // namespace

SortDropdown::SortDropdown(std::vector<Order> first, int (SaveState::*load)() const,
                           void (SaveState::*save)(int))
    : RevampedDropdown("Sort", entries(std::move(first))) {
  setIndex((Droskans::SAVE_STATE().*load)());
  on(event::change, this, [this, save] { (Droskans::SAVE_STATE().*save)(selectedIndex()); });
}

ItemList SortDropdown::sorted(const ItemList& items, const EquipmentData* piece) const {
  const auto& order = std::any_cast<const Order&>(selectedObject()->data);

  // Calculate the values of each item only once.
  struct Entry {
    std::vector<double> values;  // sorted by the first one, then by the second one, and so on
    Ref<ItemData> item;
  };
  std::vector<Entry> entries;
  for (const Ref<ItemData>& item : items) {
    Entry& entry = entries.emplace_back();
    entry.item = item;
    for (ItemSortKey key : order.keys) {
      const double value = itemSortValue(*item, key, piece);
      entry.values.push_back(order.ascending ? value : -value);
    }
  }
  std::ranges::stable_sort(entries, {}, &Entry::values);

  ItemList result;
  for (const Entry& entry : entries) result.push_back(entry.item);
  return result;
}
