#include "ui/game/SoftKeyboard.h"

#include "runtime/display/Stage.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

namespace {

// Moves the container up or down, so that the field with the keyboard focus is always near the top
// of the screen, above the keyboard. Without such a field, the container returns to its place.
void showFocusedField(Sprite& container) {
  constexpr double fieldOnScreen = 100;  // distance from the top, in design units
  const Stage& stage = *container.stage();
  double y = 0;
  if (stage.wantsText()) {
    const double fieldY = Util::localizePoint(&container, stage.focus()).y;
    y = (fieldOnScreen - fieldY) * container.scaleY();
  }
  Util::stopTween(&container);
  if (y != container.y()) animate(&container, Util::TWEEN_DURATION, {.y = y});
}

}  // namespace

void SoftKeyboard::makeRoomIn(Sprite& container) {
  Stage& stage = *container.stage();
  // Don't move the screen while the pointer is pressed. Otherwise a button could slide away from
  // under the finger.
  for (Name change : {event::keyboardOn, event::keyboardOff, event::release})
    stage.on(change, &container, [&stage, &container] {
      if (!stage.pointerPressed()) showFocusedField(container);
    });

  // Hide the keyboard after Enter, so that it doesn't cover the result.
  stage.on(event::keyUp, &container, [&stage](KeyEvent& key) {
    constexpr int enterKey = 13;
    const bool endsInput = stage.focus() && !stage.focus()->multiline();
    if (key.code == enterKey && endsInput) stage.setFocus(nullptr);
  });

  // Hide the keyboard when the game goes into the background, or when the phone is turned and the
  // fields move.
  for (Name change : {event::deactivate, event::resize})
    stage.on(change, &container, [&stage] { stage.setFocus(nullptr); });
}
