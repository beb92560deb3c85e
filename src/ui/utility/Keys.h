#pragma once

#include <functional>

#include "runtime/display/DisplayObject.h"

namespace Util {

// Calls when Enter is let go in a field, without Ctrl. Not while the field is covered: it keeps the
// keyboard below a message or the loading window.
void onEnter(DisplayObject& field, const Object* owner, std::function<void()> call);

}  // namespace Util
