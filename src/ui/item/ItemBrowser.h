#pragma once

#include <functional>
#include <map>
#include <string>

#include "ui/dropdown/RevampedDropdown.h"
#include "ui/item/ItemTile.h"
#include "ui/utility/RowList.h"

// A grid of items with a search field and a dropdown that filters or sorts them.
class ItemBrowser : public GameSprite {
 public:
  struct Options {
    Ref<RevampedDropdown> dropdown;
    // Returns the items to show. Called again when the dropdown or the search text changes.
    std::function<ItemList()> items;
    std::function<void(const Ref<ItemData>&)> clicked;
    std::string emptyText;
    // Called once for each tile, when it first becomes visible.
    std::function<void(ItemTile&)> prepare = {};
    // Highlights a tile. Called after `prepare` and for each call of markTiles().
    std::function<void(ItemTile&)> mark = {};
    bool small = false;
  };

  ItemBrowser(double width, double height, Options options);
  static ItemBrowser& in(DisplayObject& placeholder, Options options);

  // Recreates all tiles after the items have changed. Keeps the scroll position.
  void update() override;
  void markTiles();

 private:
  void createList();
  void showFromTop();
  void layOut();
  Ref<ItemTile> tileOf(const Ref<ItemData>& item);

  const Options options_;
  TextField* searchTxt_;
  RowList* list_;
  std::map<const ItemData*, Ref<ItemTile>> tiles_;
};
