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

struct DropdownOptions {
  bool isOldStyle = false;  // opens the list in a window with the dropdown's name as its title
  int layer = -1;           // of this window, LAYER_DIALOG by default
};

// A button that shows the selected entry and opens a list of all entries. Dispatches `change`
// whenever the selection changes. By default, the first entry is selected.
class RevampedDropdown : public RevampedSimpleButtonWithSkin {
 public:
  RevampedDropdown(std::string name, std::vector<DropdownObject> objects,
                   const DropdownOptions& options = {});
  // Creates a dropdown in a placeholder and gives it the same width.
  static RevampedDropdown& in(DisplayObject& placeholder, std::string name,
                              std::vector<DropdownObject> objects,
                              const DropdownOptions& options = {});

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
  double lengthOfRows() const;
  Ref<Sprite> createRows(double width, double height, std::function<void(int)> choose);
  void openList();
  void placeList(GameSprite& list) const;
  void closeWhenLeft(GameSprite& list);
  void openWindow();

  std::string name_;
  std::vector<DropdownObject> objects_;
  const DropdownOptions options_;
  int selected_ = 0;
  Weak<GameSprite> list_;  // null while the list is closed
};
