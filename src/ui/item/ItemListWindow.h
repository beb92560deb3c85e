#pragma once

#include <functional>
#include <string>

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"

// A list of items. Clicking an item opens its window. The panel is as high as its items, up to a
// maximum height. Its origin is the upper left corner.
class RevampedItemListPanel : public GameSprite {
 public:
  static constexpr double PANEL_WIDTH = 270, PANEL_MAX_HEIGHT = 300;

  explicit RevampedItemListPanel(ItemList items, double maxHeight = PANEL_MAX_HEIGHT);

  // Hides the open window of class `Window` while an item's window is open.
  template <class Window>
  void setTilesCustomParentClass() {
    findParent_ = DialogManager::getDialogByClass<Window>;
  }

 private:
  Ref<DisplayObject> createRow(const Ref<ItemData>& item) const;

  std::function<DisplayObject*()> findParent_;
};

class RevampedItemListWindow : public BasicWindow {
 public:
  RevampedItemListWindow(const std::string& title, ItemList items);
  // Lists the items in a server's reply, with equal items combined.
  static Ref<RevampedItemListWindow> collected(const std::string& title, const ServerObject& reply);
};

// Shows items as a grid of small tiles, except for welcome packs and starter packs. If `view` is
// true, clicking an item opens its window.
class RevampedItemSelectWindow : public BasicWindow {
 public:
  explicit RevampedItemSelectWindow(ItemList items, const std::string& title = "Items",
                                    bool view = false);
};
