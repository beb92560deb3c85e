/*
 * Shows a grid of item tiles that a type dropdown and a search box narrow down. Both controls call
 * filterTiles(), which hands the grid a new list of matching items. The grid asks for tiles by
 * index; createTile() builds a tile on the first request, and tiles_ keeps it for later filters. A
 * click stores the item in selected_ before it dispatches `select`, so a listener can already read
 * selectedItem().
 */
#include "ui/admin/PromoItemWindow.h"

#include "model/item/ItemBook.h"
#include "runtime/art/Art.h"
#include "runtime/core/Text.h"
#include "ui/dropdown/RevampedDropdown.h"
#include "ui/item/ItemTile.h"
#include "ui/utility/Effects.h"
#include "ui/utility/RowList.h"
#include "ui/utility/ToolTip.h"

namespace {

constexpr double OFFSET_X = 65, OFFSET_Y = 75;
constexpr int FILTER_ALL = 0;
// Item types, in the order of the filter's entries.
constexpr int FILTERS[] = {FILTER_ALL,
                           ItemRef::ITEM_TYPE_PET,
                           ItemRef::ITEM_TYPE_MATERIAL,
                           ItemRef::ITEM_TYPE_CURRENCY,
                           ItemRef::ITEM_TYPE_GRABBAG,
                           ItemRef::ITEM_TYPE_CONSUMABLE,
                           ItemRef::ITEM_TYPE_TIMED_MODIFIER,
                           ItemRef::ITEM_TYPE_EQUIPMENT,
                           ItemRef::ITEM_TYPE_GEM};

std::vector<DropdownObject> filterEntries() {
  std::vector<DropdownObject> entries;
  for (int type : FILTERS)
    entries.push_back({type == FILTER_ALL ? "All" : ItemRef::getItemNamePlural(type)});
  return entries;
}

}  // namespace

PromoItemWindow::PromoItemWindow(ItemList attached)
    : BasicWindow({.title = "Add Item", .tweenOut = false}), attached_(std::move(attached)) {
  setContent(Art::create("PromoItemWindow"));
  DisplayObject& box = content().child("placeholderList");
  // The column count is rounded down: a box 400 wide gives int(400 / 65) = 6 columns.
  grid_ = &RowList::in(
      box, {.pitch = OFFSET_Y, .columns = int(box.width() / OFFSET_X), .columnPitch = OFFSET_X});
  grid_->setEmptyText("No items match.");
  filter_ = &RevampedDropdown::in(content().child("placeholderFilter"), "Filter", filterEntries());
  filter_->on(event::change, this, &PromoItemWindow::filterTiles);
  content().child("searchTxt").on(event::change, this, &PromoItemWindow::filterTiles);
  // Fills the grid for the first time. This reads filter_ and writes to grid_, so both must be set
  // by now.
  filterTiles();
}

void PromoItemWindow::filterTiles() {
  // filterEntries() makes one entry per element of FILTERS, so the selected index picks the type:
  // entry 0 is "All" and entry 2 is the material type.
  const int type = FILTERS[filter_->selectedIndex()];
  const std::string search = lowerCase(content().child<TextField>("searchTxt").text());
  std::vector<Record<ItemRef>> items = ItemBook::getAllItems();
  std::erase_if(items, [&](const Record<ItemRef>& item) {
    const bool hasOtherType = type != FILTER_ALL && item->itemType() != type;
    // An empty search is found at position 0 of each name, so it hides nothing.
    return hasOtherType || lowerCase(item->name()).find(search) == search.npos;
  });

  // The lambda holds its own copy of the filtered list, so it doesn't depend on the local variable
  // once this method has returned.
  grid_->setRows(std::ssize(items), [this, items](int index) {
    // For an item without a tile, operator[] inserts an empty reference, which the next line fills
    // in place.
    Ref<DisplayObject>& tile = tiles_[items[index].get()];
    if (!tile) tile = createTile(items[index]);
    return tile;
  });
}

// attached_ is constant, so it's enough to decide once, when the tile is built, whether it can be
// clicked.
Ref<DisplayObject> PromoItemWindow::createTile(const Record<ItemRef>& item) {
  constexpr int quantity = 0;  // the staff chooses it after adding the item
  const auto tile = make<ItemTileSmall>(make<ItemData>(item, quantity));
  tile->loadAssets(true);
  Util::addToolTip(tile, [item] { DialogManager::showItem(item, {.quantity = quantity}); });

  const auto isSameItem = [&](const Ref<ItemData>& attachment) { return attachment->is(*item); };
  const bool isAttached = std::ranges::any_of(attached_, isSameItem);
  if (isAttached) {
    Util::adjustColor(tile, 0.5, 0xFF0000);
    tile->setAlpha(0.5);
  } else {
    tile->on(event::click, this, [this, item] {
      selected_ = item;
      dispatch(event::select);
      remove();
    });
  }
  return tile;
}
