#pragma once

#include <functional>
#include <string>

#include "model/item/ItemData.h"
#include "ui/basicwindow/BasicWindow.h"
#include "ui/dialog/DialogManager.h"

// A column of items, each with its picture, quantity and name; a click opens its window. It is as
// high as they need up to a limit, and scrolls from there. Its origin is its upper left corner.
class RevampedItemListPanel : public GameSprite {
 public:
  static constexpr double PANEL_WIDTH = 270, PANEL_MAX_HEIGHT = 300;

  explicit RevampedItemListPanel(ItemList items, double maxHeight = PANEL_MAX_HEIGHT);

  // An item's window then hides the open one of this class.
  template <class Window>
  void setTilesCustomParentClass() {
    findParent_ = DialogManager::getDialogByClass<Window>;
  }

 private:
  std::function<DisplayObject*()> findParent_;
};

// Rewards or loot as a list.
class RevampedItemListWindow : public BasicWindow {
 public:
  RevampedItemListWindow(const std::string& title, ItemList items);
  // What a reply has given, each kind of item once. What was promised may be another thing: bags
  // come opened.
  static Ref<RevampedItemListWindow> collected(const std::string& title, const ServerObject& reply);
};

// Items as a grid of small tiles, which with `view` open their windows. Packs are left out.
class RevampedItemSelectWindow : public BasicWindow {
 public:
  explicit RevampedItemSelectWindow(ItemList items, const std::string& title = "Items",
                                    bool view = false);
};
