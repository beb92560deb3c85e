/*
 * Lists what the player owns in an item browser with a filter dropdown. The browser gets its items
 * from a callback that runs holdings() with the dropdown's current index, so the window keeps no
 * list of its own. The chosen index is kept in the save state and restored when the window is
 * built again. Changes to the player's equipment or inventory call the browser's update().
 */
#include "ui/character/CharacterInventoryWindow.h"

#include "Droskans.h"
#include "model/character/CurrentPlayer.h"
#include "model/equipment/EquipmentData.h"
#include "model/lang/LangBook.h"
#include "model/utility/SaveState.h"
#include "runtime/art/Art.h"
#include "ui/item/ItemBrowser.h"

namespace {

// Returns the player's equipment, newest first, followed by the materials.
ItemList holdings(int filter) {
  ItemList items;
  // FILTER_ALL passes both this test and the next one, so it yields both groups.
  if (filter != CharacterInventoryWindow::FILTER_MATERIAL)
    items.assign(player().equipment().rbegin(), player().equipment().rend());

  if (filter != CharacterInventoryWindow::FILTER_EQUIPMENT) {
    const ItemList materials = player().inventory().getItemsByType(ItemRef::ITEM_TYPE_MATERIAL);
    items.insert(items.end(), materials.begin(), materials.end());
  }
  return items;
}

Ref<RevampedDropdown> createFilter() {
  // The entries must keep the order of CharacterInventoryWindow::Filter, because holdings()
  // compares the selected index with those values: index 1 is materials, 2 is equipment.
  const auto filter = make<RevampedDropdown>(
      "Filter",
      std::vector<DropdownObject>{{"All"},
                                  {ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_MATERIAL)},
                                  {ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_EQUIPMENT)}});
  // Set before the handler is added, so that restoring the index doesn't save it again.
  filter->setIndex(Droskans::SAVE_STATE().inventorySelectFilter());
  // A plain pointer, because a Ref inside the filter's own handler would keep the filter alive.
  filter->on(event::change, filter, [chosen = filter.get()] {
    Droskans::SAVE_STATE().setInventorySelectFilter(chosen->selectedIndex());
  });
  return filter;
}

}  // namespace

CharacterInventoryWindow::CharacterInventoryWindow() {
  Art::fill(*this, "CharacterInventoryWindow");
  const Ref<RevampedDropdown> filter = createFilter();
  const auto showItem = [](const Ref<ItemData>& item) {
    DialogManager::showItemData(item, {.allowUse = true});
  };
  const auto markEquipped = [](ItemTile& tile) {
    if (tile.isEquipped()) tile.highlightMe();
  };
  ItemBrowser& browser = ItemBrowser::in(
      child("placeholderBrowser"), {.dropdown = filter,
                                    .items = [filter] { return holdings(filter->selectedIndex()); },
                                    .clicked = showItem,
                                    .emptyText = "Equipment and training materials go here.",
                                    .prepare = markEquipped,
                                    .small = true});

  player().on(CharacterEvent::EQUIPMENT_CHANGE, &browser, &ItemBrowser::update);
  player().on(CharacterEvent::INVENTORY_CHANGE, &browser, &ItemBrowser::update);
}

RevampedCharacterInventoryWindow::RevampedCharacterInventoryWindow()
    : BasicWindow({.title = LangBook::lookupString("title", "inventory")}) {
  setContent(make<CharacterInventoryWindow>());
}
