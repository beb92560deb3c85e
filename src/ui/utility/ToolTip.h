#pragma once

#include <functional>

class DisplayObject;

namespace Util {

// Calls when the object is held pressed for so long, while the finger is still down, or on the
// desktop is clicked with the right button: the moment to show what is known about it.
void addToolTip(DisplayObject* object, std::function<void()> show, double milliseconds = 300);

}  // namespace Util
