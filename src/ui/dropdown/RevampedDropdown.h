#pragma once

#include <any>
#include <functional>
#include <string>
#include <vector>

#include "ui/basicwindow/Buttons.h"

// An entry: what it says, what it means to its user, and perhaps the content path of an icon.
struct DropdownObject {
  std::string label;
  std::any data = {};
  std::string asset = {};
};

// Shows the chosen one of some entries; a click opens the list of all. Raises `change` whenever
// another one is chosen, also by the program. At first it is the first entry.
class RevampedDropdown : public RevampedSimpleButtonWithSkin {
 public:
  // In the old style the entries open as a window titled with the name, on the given layer.
  RevampedDropdown(std::string name, std::vector<DropdownObject> objects, bool isOldStyle = false,
                   int layer = -1);
  // One as wide as the placeholder that it fills.
  static RevampedDropdown& in(DisplayObject& placeholder, std::string name,
                              std::vector<DropdownObject> objects, bool isOldStyle = false,
                              int layer = -1);

  int selectedIndex() const { return selected_; }
  // None when there are no entries.
  const DropdownObject* selectedObject() const;
  // An index outside the entries changes nothing.
  void setIndex(int index);
  // Chooses the first entry with that label, if there is one.
  void setSelectedObject(const DropdownObject& object);

  // The label and the arrow keep their shapes.
  void setWidth(double width) override;

  // Opens the entries or closes them, as a click of the player does.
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
  Weak<GameSprite> list_;  // while it is open
};
