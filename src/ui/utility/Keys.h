#pragma once

#include <functional>

#include "runtime/display/DisplayObject.h"

namespace Util {

// Calls a function when Enter is released in a field, unless Ctrl is held. Ignores Enter while a
// dialog covers the field, even if the field still has the keyboard focus.
void onEnter(DisplayObject& field, const Object* owner, std::function<void()> call);

}  // namespace Util
