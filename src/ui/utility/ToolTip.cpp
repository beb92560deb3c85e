#include "ui/utility/ToolTip.h"

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Stage.h"

namespace Util {

void addToolTip(DisplayObject* object, std::function<void()> show, double milliseconds) {
  const Ref<Timer> longPress = Timer::once(milliseconds, object, show);
  longPress->stop();  // a new timer starts by itself, but this one must wait for a press
  const auto cancel = [longPress] { longPress->stop(); };

  object->on(event::press, object, [=] {
    longPress->restart();
    Droskans::STAGE()->once(event::release, object, cancel);
  });
  object->on(event::out, object, cancel);  // for example when a list scrolls
  if (AppInfo::isDesktop()) object->on(event::rightClick, object, show);
}

}  // namespace Util
