#pragma once

#include <functional>

class DisplayObject;

namespace Util {

// Calls `show` when the object has been held pressed for this long, or on a right click in the
// desktop version.
void addToolTip(DisplayObject* object, std::function<void()> show, double milliseconds = 300);

}  // namespace Util
