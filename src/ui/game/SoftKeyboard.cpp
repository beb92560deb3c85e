#include "ui/game/SoftKeyboard.h"

#include "runtime/display/Stage.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

void SoftKeyboard::makeRoomIn(Sprite& container) {
  Stage& stage = *container.stage();
  // Don't move the screen while the pointer is pressed. Otherwise a button could slide away from
  // under the finger.
  for (Name change : {event::keyboardOn, event::keyboardOff, event::release})
    stage.on(change, &container, [&stage, &container] {
      if (stage.pointerPressed()) return;
      constexpr double aboveField = 100;  // design units
      const double field = Util::localizePoint(&container, stage.focus()).y;
      const double y = stage.wantsText() ? (aboveField - field) * container.scaleY() : 0;
      Util::stopTween(&container);
      if (y != container.y()) animate(&container, Util::TWEEN_DURATION, {.y = y});
    });
  // Hide the keyboard after Enter, so that it doesn't cover the result.
  stage.on(event::keyUp, &container, [&stage](KeyEvent& key) {
    if (key.code == 13 && stage.focus() && !stage.focus()->multiline()) stage.setFocus(nullptr);
  });
  // Hide the keyboard when the game goes into the background, or when the phone is turned and the
  // fields move.
  for (Name change : {event::deactivate, event::resize})
    stage.on(change, &container, [&stage] { stage.setFocus(nullptr); });
}
