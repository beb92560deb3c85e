#include "ui/utility/ToolTip.h"

#include <memory>

#include "Droskans.h"
#include "model/app/AppInfo.h"
#include "runtime/core/Loop.h"
#include "runtime/display/Stage.h"

namespace Util {

void addToolTip(DisplayObject* object, std::function<void()> show, double milliseconds) {
  const auto timer = std::make_shared<Ref<Timer>>();  // null until the object is pressed
  const auto cancel = [timer] {
    if (*timer) (*timer)->stop();
  };

  object->on(event::press, object, [=] {
    cancel();
    *timer = Timer::once(milliseconds, object, show);
    Droskans::STAGE()->once(event::release, object, cancel);
  });
  object->on(event::out, object, cancel);  // for example when a list scrolls
  if (AppInfo::isDesktop()) object->on(event::rightClick, object, show);
}

}  // namespace Util
