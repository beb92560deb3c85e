#include "ui/item/SortDropdown.h"

#include <algorithm>

#include "Droskans.h"
#include "model/pet/PetStats.h"
#include "model/utility/SaveState.h"

namespace {

std::vector<DropdownObject> entries(std::vector<SortDropdown::Order> orders) {
  using enum ItemSortKey;
  orders.push_back({"Rarity", {rarity, id, quality}});
  for (ItemSortKey stat : {attack, armor, health, luck})
    orders.push_back({PetStats::getStatName(static_cast<int>(stat)), {stat, id, quality}});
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
  using Row = std::pair<std::vector<double>, ItemData*>;
  std::vector<Row> rows;
  for (const Ref<ItemData>& item : items) {
    Row& row = rows.emplace_back(std::vector<double>(), item);
    for (ItemSortKey key : order.keys)
      row.first.push_back(itemSortValue(*item, key, piece) * (order.ascending ? 1 : -1));
  }
  std::ranges::stable_sort(rows, {}, &Row::first);
  ItemList result;
  for (const Row& row : rows) result.push_back(row.second);
  return result;
}
