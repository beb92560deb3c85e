#include "ui/game/SoftKeyboard.h"

#include "runtime/display/Stage.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"

void SoftKeyboard::makeRoomIn(Sprite& container) {
  constexpr double aboveField = 100;  // design units
  Stage& stage = *container.stage();
  const auto slideTo = [&container](double y) {
    Util::stopTween(&container);
    if (y != container.y()) animate(&container, Util::TWEEN_DURATION, {.y = y});
  };
  stage.on(event::keyboardOn, &container, [&stage, &container, slideTo] {
    const double field = Util::localizePoint(&container, stage.focus()).y;
    slideTo((aboveField - field) * container.scaleY());
  });
  // A press beside the field takes the focus away, and with it the keyboard. The screen waits for
  // the release, or a button would slide from under the finger.
  for (Name end : {event::keyboardOff, event::release}) {
    stage.on(end, &container, [&stage, slideTo] {
      if (!stage.wantsText() && !stage.pointerPressed()) slideTo(0);
    });
  }
  stage.on(event::deactivate, &container, [slideTo] { slideTo(0); });
  // A phone that is turned has its fields elsewhere.
  stage.on(event::resize, &container, [&stage] { stage.setFocus(nullptr); });
}
