/*
 * Fills a scrolling grid with the items that the owner's callback returns, narrowed by the search
 * text. A change of the dropdown or the search text scrolls to the top and lays out the list
 * again, reusing the tiles cached in `tiles_`. update() empties that cache, so that tiles are made
 * afresh, and leaves the scroll position alone.
 */
#include "ui/item/ItemBrowser.h"

#include "runtime/art/Art.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Slot.h"
#include "utility/Markup.h"

ItemBrowser::ItemBrowser(double width, double height, Options options)
    : options_(std::move(options)) {
  Art::fill(*this, "ItemBrowser");
  Art::stretch(*this, "ItemBrowser", width, height);
  createList();

  DisplayObject& corner = child("placeholderDropdown");
  options_.dropdown->name = "dropdown";
  options_.dropdown->setWidth(corner.width());
  Util::showIn(corner, options_.dropdown, Fit::none);
  options_.dropdown->on(event::change, this, &ItemBrowser::showFromTop);

  // This label is shown while the search field is blank. It mustn't take the clicks meant for the
  // field.
  child("searchNameTxt").mouseEnabled = false;
  searchTxt_ = &child<TextField>("searchTxt");
  searchTxt_->on(event::change, this, &ItemBrowser::showFromTop);
  layOut();
}

void ItemBrowser::createList() {
  DisplayObject& place = child("placeholderPanel");
  const Point pitch = options_.small ? Point{65, 75} : Point{105, 125};
  // Rounds down to whole columns. If 330 remains beside the scroll bar, there are 3 normal columns
  // or 5 small ones.
  const int columns = static_cast<int>((place.width() - ScrollBar::WIDTH) / pitch.x);

  const auto list = make<RowList>(place.width(), place.height(),
                                  RowList::Layout{.pitch = pitch.y, .columns = columns});
  Util::usePlaceHolderPosition(&place, list);
  list_ = list;
}

ItemBrowser& ItemBrowser::in(DisplayObject& placeholder, Options options) {
  const Rect box = placeholder.bounds();
  const auto browser = make<ItemBrowser>(box.width, box.height, std::move(options));
  Util::showIn(placeholder, browser, Fit::none);
  return *browser;
}

void ItemBrowser::update() {
  tiles_.clear();
  layOut();
}

// Reaches only tiles that have been created; later ones are marked by tileOf(). Requires a `mark`
// callback once there are tiles.
void ItemBrowser::markTiles() {
  for (const auto& [item, tile] : tiles_) options_.mark(*tile);
}

void ItemBrowser::showFromTop() {
  list_->scrollTo(0);
  layOut();
}

void ItemBrowser::layOut() {
  ItemList items = options_.items();
  // Decided before the search removes items, so that an empty source and a search without matches
  // get different texts.
  list_->setEmptyText(items.empty() ? options_.emptyText : "Nothing here has that name.");
  child("searchNameTxt").setVisible(searchTxt_->blank());

  // Both sides are put in upper case, and the text may occur anywhere in the name: "ring" also
  // finds "Spring Hat".
  const std::string search = Util::upperCase(Util::removeExtraWhiteSpace(searchTxt_->text()));
  const auto isExcluded = [&](const Ref<ItemData>& item) {
    return Util::upperCase(item->itemRef()->name()).find(search) == std::string::npos;
  };
  // Usually nobody searches, and thousands of names would take milliseconds.
  if (!search.empty()) std::erase_if(items, isExcluded);

  // Counted here because the next statement moves the list into the callback.
  const int count = static_cast<int>(items.size());
  list_->refill(count, [this, items = std::move(items)](int i) { return tileOf(items[i]); });
}

Ref<ItemTile> ItemBrowser::tileOf(const Ref<ItemData>& item) {
  // A reference into the map, so assigning to it below also fills the cache. The click handler
  // holds the item, so its address stays a unique key while the tile is cached.
  Ref<ItemTile>& tile = tiles_[item];
  if (tile) return tile;

  const ItemTileOptions options{.update = true};
  if (options_.small)
    tile = make<ItemTileSmall>(item, options);
  else
    tile = make<ItemTile>(item, options);
  tile->loadAssets();
  tile->on(event::click, this, [this, item] { options_.clicked(item); });
  if (options_.prepare) options_.prepare(*tile);
  if (options_.mark) options_.mark(*tile);
  return tile;
}
