#pragma once

#include <functional>

class DisplayObject;

namespace Util {

// Calls `show` when the object is held for the given time, or right-clicked on the desktop.
void addToolTip(DisplayObject* object, std::function<void()> show, double milliseconds = 300);

}  // namespace Util
