/*
 * Shows lists of items in two forms. RevampedItemListPanel stacks rows with icon, name and amount,
 * and limits its height; ItemSelectWindow arranges small tiles in a grid, and fits its zoom and
 * frame to their number. The windows at the end wrap one of these as their content, and the list
 * window falls back to the grid for an empty list. Both forms remove null items before they count,
 * because sizes, scroll bars and row indices all depend on that count.
 */
#include "ui/item/ItemListWindow.h"

#include "model/character/Reward.h"
#include "model/item/Amounts.h"
#include "runtime/art/Art.h"
#include "ui/item/ItemTile.h"
#include "ui/rarity/RarityStars.h"
#include "ui/utility/Layout.h"
#include "ui/utility/RowList.h"
#include "ui/utility/Slot.h"

namespace {

class ItemListTile : public ItemTileBase {
 public:
  explicit ItemListTile(const Ref<ItemData>& item) : ItemTileBase(item) {
    Art::fill(*this, "ItemListTile");
    setViewable();
    const ItemRef& record = *item->itemRef();
    const std::string thumbnail = record.thumbnail();
    tintByRarity(child<Sprite>("box").child("rarityBG"), &record);
    Util::showPicture(child("placeholderIcon"), thumbnail.empty() ? record.icon() : thumbnail);
    Util::setCenteredHtml(child<TextField>("nameTxt"), sayAmount(record, item->qty()));
  }
};

class ItemSelectWindow : public GameSprite {
 public:
  static constexpr double TILE_OFFSET_X = 65, TILE_OFFSET_Y = 75, MAX_ZOOM = 1.8, MIN_WIDTH = 250;

  ItemSelectWindow(ItemList items, bool view) {
    Art::fill(*this, "ItemSelectWindow");
    std::erase_if(items, [](const Ref<ItemData>& item) { return !item || isPack(*item); });

    DisplayObject& place = child("placeholderTiles");
    const int count = int(items.size());
    const int maxColumns = int(place.width() / TILE_OFFSET_X);
    // Without items, the full number of columns is used, which also avoids dividing by zero below.
    const int columns = count == 0 ? maxColumns : std::min(count, maxColumns);
    // Rounds up, so a partly filled row counts: 14 items in 6 columns give 19 / 6 = 3 rows. An
    // empty grid still gets the height of one row, for its text.
    const int rows = std::max(1, (count + columns - 1) / columns);

    // If there are only a few items, enlarge them and shrink the frame to fit.
    const double zoom = std::min(MAX_ZOOM, double(maxColumns) / columns);
    // For example, with room for 6 columns, 2 items get a zoom of min(1.8, 3) = 1.8 and leave (6 -
    // 3.6) * 65 = 156 to cut off. With 4 items the zoom is 1.5, which fills the width exactly.
    const double spareWidth = (maxColumns - columns * zoom) * TILE_OFFSET_X;
    // Negative if the rows don't fit: in a height of 300, 5 unzoomed rows need 375 and give -75.
    // The frame then keeps its height and the grid scrolls.
    const double spareHeight = place.height() - rows * zoom * TILE_OFFSET_Y;
    Art::stretch(*this, "ItemSelectWindow", std::max(width() - spareWidth, MIN_WIDTH),
                 height() - std::max(spareHeight, 0.0));

    const bool scrolls = spareHeight < 0;
    // The size is divided by the zoom because the grid is scaled afterwards. On the screen it
    // fills the placeholder again.
    const auto grid = make<RowList>(place.width() / zoom, place.height() / zoom,
                                    RowList::Layout{.pitch = TILE_OFFSET_Y,
                                                    .columns = columns,
                                                    .columnPitch = TILE_OFFSET_X,
                                                    .scrollBar = scrolls});
    grid->setScale(zoom);
    Util::usePlaceHolderPosition(&place, grid);
    grid->setEmptyText("There are no items to show.");
    grid->setRows(count, [items, view](int index) { return createTile(items[index], view); });
  }

 private:
  static bool isPack(const ItemData& item) {
    return item.itemType() == ItemRef::ITEM_TYPE_WELCOMEPACK ||
           item.itemType() == ItemRef::ITEM_TYPE_STARTERPACK;
  }

  // `view` controls both whether the tile reacts to clicks and whether a click shows the item.
  static Ref<ItemTile> createTile(const Ref<ItemData>& item, bool view) {
    const auto tile = make<ItemTileSmall>(item);
    tile->setClickable(view);
    tile->setViewable(view);
    tile->loadAssets();
    return tile;
  }
};

}  // namespace

RevampedItemListPanel::RevampedItemListPanel(ItemList items, double maxHeight) {
  constexpr double pitch = 65, margin = 5;  // the margin is above the first row and below the last
  // Must come first, because createRow() needs an item for each index and the height is computed
  // from the count.
  std::erase(items, nullptr);
  const double fullHeight = items.size() * pitch + 2 * margin;
  // 3 items need 3 * 65 + 10 = 205 and get a panel of that height. With the default maximum, 5
  // items would need 335, so the panel stays at 300 and scrolls.
  const double height = std::min(maxHeight, fullHeight);

  Sprite& background = add(Art::create("PanelInteriorPlain"));
  background.setSize(PANEL_WIDTH, height);
  background.setPosition(PANEL_WIDTH / 2, height / 2);  // its origin is its centre

  const bool scrolls = fullHeight > maxHeight;
  const RowList::Layout layout{.pitch = pitch, .scrollBar = scrolls};
  RowList& list = add(make<RowList>(PANEL_WIDTH, height - 2 * margin, layout));
  list.setY(margin);
  // The callback keeps its own copy of the items, since the parameter ends with the constructor.
  list.setRows(int(items.size()), [this, items](int index) { return createRow(items[index]); });
}

Ref<DisplayObject> RevampedItemListPanel::createRow(const Ref<ItemData>& item) const {
  const auto row = make<ItemListTile>(item);
  // Look for the window to hide when the row is clicked, because setTilesCustomParentClass() may be
  // called after the row has been created.
  row->setCustomParent([this] { return findParent_ ? findParent_() : nullptr; });
  return row;
}

RevampedItemListWindow::RevampedItemListWindow(const std::string& title, ItemList items)
    : BasicWindow({.title = title}) {
  if (items.empty()) {
    // An empty grid says that there are no items.
    constexpr bool clickable = false;
    setContent(make<ItemSelectWindow>(items, clickable));
    return;
  }

  const Ref<Sprite> content = Art::create("ItemListWindow");
  Util::showNew<RevampedItemListPanel>(content->child("placeholderList"), std::move(items));
  setContent(content);
}

// Combines equal items before the window is made, so each gets a single row with its total.
Ref<RevampedItemListWindow> RevampedItemListWindow::collected(const std::string& title,
                                                              const ServerObject& reply) {
  return make<RevampedItemListWindow>(title, ItemData::condenseItems(itemsOf(reply)));
}

RevampedItemSelectWindow::RevampedItemSelectWindow(ItemList items, const std::string& title,
                                                   bool view)
    : BasicWindow({.title = title}) {
  setContent(make<ItemSelectWindow>(std::move(items), view));
}
