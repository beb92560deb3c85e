#include "ui/utility/Keys.h"

#include "runtime/display/Stage.h"

void Util::onEnter(DisplayObject& field, const Object* owner, std::function<void()> call) {
  constexpr int enterKey = 13;
  field.on(event::keyUp, owner, [&field, call = std::move(call)](KeyEvent& key) {
    const bool isEnter = key.code == enterKey && !key.ctrl;
    if (!isEnter || !field.stage()) return;

    // A dialog may cover the field although the field still has the keyboard focus.
    const Point centerOnStage = field.bounds(nullptr).center();
    const bool isCovered = &field.stage()->objectAt(centerOnStage) != &field;
    if (!isCovered) call();
  });
}
