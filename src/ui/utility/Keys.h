#pragma once

#include <functional>

#include "runtime/display/DisplayObject.h"

namespace Util {

// Calls `call` when Enter is released in a field, unless Ctrl is held. Ignores Enter while the
// field is covered, because a field below a dialog keeps the keyboard focus.
void onEnter(DisplayObject& field, const Object* owner, std::function<void()> call);

}  // namespace Util
