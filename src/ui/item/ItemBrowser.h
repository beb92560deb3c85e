#pragma once

#include <functional>
#include <map>
#include <string>

#include "ui/dropdown/RevampedDropdown.h"
#include "ui/item/ItemTile.h"
#include "ui/utility/RowList.h"

// A grid of items below a search by name and a dropdown that decides on them or their order.
class ItemBrowser : public GameSprite {
 public:
  struct Options {
    Ref<RevampedDropdown> dropdown;
    // Asked anew whenever the dropdown or the search changes.
    std::function<ItemList()> items;
    std::function<void(const Ref<ItemData>&)> clicked;
    std::string emptyText;
    // Runs once for each tile, when it first comes into view.
    std::function<void(ItemTile&)> prepare = {};
    // Tints a tile: at that time, and at each markTiles().
    std::function<void(ItemTile&)> mark = {};
    bool small = false;
  };

  ItemBrowser(double width, double height, Options options);
  // One that fills a placeholder.
  static ItemBrowser& in(DisplayObject& placeholder, Options options);

  // After the items themselves have changed. The list stays where it is scrolled to.
  void update() override;
  void markTiles();

 private:
  void showFromTop();
  void layOut();
  Ref<ItemTile> tileOf(const Ref<ItemData>& item);

  const Options options_;
  TextField* searchTxt_;
  RowList* list_;
  std::map<const ItemData*, Ref<ItemTile>> tiles_;
};
