#pragma once

#include <functional>

#include "runtime/display/DisplayObject.h"

// Callbacks for dragging an object.
struct Drag {
  // Creates the object that follows the pointer. Returns null to cancel the drag.
  std::function<Ref<DisplayObject>()> copy;
  // Called with the drop position on the stage, after the copy is removed. Not called if the object
  // leaves the stage during the drag.
  std::function<void(Point at)> dropped;
};

namespace Util {

// Makes an object draggable. Dropping the object doesn't click it. In a scrolling list, a drag in
// the scrolling direction scrolls the list instead.
void makeDraggable(DisplayObject* object, Drag drag);

// True if a point on the stage is inside the visible part of the target.
bool liesOn(Point at, const DisplayObject& target);

}  // namespace Util
