#pragma once

#include <functional>

#include "runtime/display/DisplayObject.h"

namespace Util {

// Calls when Enter is let go in a field, without Ctrl.
inline void onEnter(DisplayObject& field, const Object* owner, std::function<void()> call) {
  constexpr int enter = 13, lineFeed = 10;
  field.on(event::keyUp, owner, [call](KeyEvent& key) {
    if ((key.code == enter || key.code == lineFeed) && !key.ctrl) call();
  });
}

}  // namespace Util
