#pragma once

#include <functional>

#include "runtime/display/DisplayObject.h"

// Callbacks for dragging an object.
struct Drag {
  // Creates the object that follows the pointer. Returns null to cancel the drag.
  std::function<Ref<DisplayObject>()> copy;
  // Called with the drop position on the stage, after the copy is removed. Not called if the
  // dragged object has left the stage.
  std::function<void(Point at)> dropped;
};

namespace Util {

// Makes an object draggable. During a drag the object is dimmed and nothing else receives the
// pointer, and the release doesn't count as a click. In a scrolling list, a movement along the list
// scrolls it instead.
void makeDraggable(DisplayObject* object, Drag drag);

// True if a point of the stage lies in the visible part of the target's box.
bool liesOn(Point at, const DisplayObject& target);

}  // namespace Util
