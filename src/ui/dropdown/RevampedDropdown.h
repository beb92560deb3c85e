#pragma once

#include <any>
#include <functional>
#include <string>
#include <vector>

#include "ui/basicwindow/Buttons.h"

// An entry with its text, a value for the caller, and optionally the content path of an icon.
struct DropdownObject {
  std::string label;
  std::any data = {};
  std::string asset = {};
};

// Shows the selected entry. A click opens the list of all entries. Dispatches `change` whenever the
// selection changes, even if the program changes it. Initially, the first entry is selected.
class RevampedDropdown : public RevampedSimpleButtonWithSkin {
 public:
  // In the old style, the entries open in a window with the title `name`, on the given layer.
  RevampedDropdown(std::string name, std::vector<DropdownObject> objects, bool isOldStyle = false,
                   int layer = -1);
  // Creates a dropdown in a placeholder and gives it the same width.
  static RevampedDropdown& in(DisplayObject& placeholder, std::string name,
                              std::vector<DropdownObject> objects, bool isOldStyle = false,
                              int layer = -1);

  int selectedIndex() const { return selected_; }
  // Returns null if there are no entries.
  const DropdownObject* selectedObject() const;
  // Ignores an index that is out of range.
  void setIndex(int index);
  // Selects the first entry with the same label, if there is one.
  void setSelectedObject(const DropdownObject& object);

  // Stretches the dropdown but not its label and arrow.
  void setWidth(double width) override;

  // Opens or closes the list, like a click by the player.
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
