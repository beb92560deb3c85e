#pragma once

#include <any>
#include <functional>
#include <string>
#include <vector>

#include "ui/basicwindow/Buttons.h"

// An entry of a dropdown, with a value for the caller and the content path of an optional icon.
struct DropdownObject {
  std::string label;
  std::any data = {};
  std::string asset = {};
};

// A button that shows the selected entry and opens a list of all entries. Dispatches `change`
// whenever the selection changes. By default, the first entry is selected.
class RevampedDropdown : public RevampedSimpleButtonWithSkin {
 public:
  // If `isOldStyle` is true, the list opens in a window with the title `name`, on the given layer.
  RevampedDropdown(std::string name, std::vector<DropdownObject> objects, bool isOldStyle = false,
                   int layer = -1);
  // Creates a dropdown in a placeholder and gives it the same width.
  static RevampedDropdown& in(DisplayObject& placeholder, std::string name,
                              std::vector<DropdownObject> objects, bool isOldStyle = false,
                              int layer = -1);

  int selectedIndex() const { return selected_; }
  // Returns the selected entry, or null if there are no entries.
  const DropdownObject* selectedObject() const;
  // Selects an entry. Does nothing if the index is out of range.
  void setIndex(int index);
  // Selects the first entry with the same label, if any.
  void setSelectedObject(const DropdownObject& object);

  // Stretches the dropdown without distorting its label and arrow.
  void setWidth(double width) override;

  // Opens or closes the list, as if the player had clicked it.
  void click();

 private:
  void showSelected();
  Ref<Sprite> createList(double width, double maxHeight, std::function<void(int)> choose);
  void openList();
  void openWindow();

  std::string name_;
  std::vector<DropdownObject> objects_;
  bool isOldStyle_;
  int layer_, selected_ = 0;
  Weak<GameSprite> list_;  // null while the list is closed
};
