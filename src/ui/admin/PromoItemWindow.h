#pragma once

#include <map>

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"

class RevampedDropdown;
class RowList;

// Every item that the staff can give away, to pick one from. Raises `select` and closes.
class PromoItemWindow : public BasicWindow {
 public:
  // Those that are attached already can only be looked at.
  explicit PromoItemWindow(ItemList attached);

  const Record<ItemRef>& selectedItem() const { return selected_; }

 private:
  void filterTiles();
  Ref<DisplayObject> createTile(const Record<ItemRef>& item);

  const ItemList attached_;
  RevampedDropdown* filter_;
  RowList* grid_;
  Record<ItemRef> selected_;
  std::map<const ItemRef*, Ref<DisplayObject>> tiles_;  // each is made at first sight, once
};
