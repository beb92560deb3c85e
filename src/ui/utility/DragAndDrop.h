#pragma once

#include <functional>

#include "runtime/display/DisplayObject.h"

// What happens when an object is dragged. Points are those of the stage.
struct Drag {
  // What follows the pointer, its middle on it. Giving none refuses the drag.
  std::function<Ref<DisplayObject>()> copy;
  // The copy is gone by now. Not called when the object has left the stage meanwhile.
  std::function<void(Point at)> dropped;
};

namespace Util {

// A press that moves a little becomes a drag, during which the object is dimmed and nothing else
// takes the pointer; its end is no click. In a list that can be swiped, a move along the list
// scrolls it instead.
void makeDraggable(DisplayObject* object, Drag drag);

// Whether a point of the stage lies in the target's box, where that can be seen.
bool liesOn(Point at, const DisplayObject& target);

}  // namespace Util
