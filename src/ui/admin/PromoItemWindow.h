#pragma once

#include <map>

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"

class RevampedDropdown;
class RowList;

// Lists all items that the staff can give away. Clicking an item dispatches `select` and closes the
// window.
class PromoItemWindow : public BasicWindow {
 public:
  // Items in `attached` can't be selected again.
  explicit PromoItemWindow(ItemList attached);

  const Record<ItemRef>& selectedItem() const { return selected_; }

 private:
  void filterTiles();
  Ref<DisplayObject> createTile(const Record<ItemRef>& item);

  const ItemList attached_;
  RevampedDropdown* filter_;
  RowList* grid_;
  Record<ItemRef> selected_;
  std::map<const ItemRef*, Ref<DisplayObject>> tiles_;  // tiles created so far
};
