#include "ui/utility/Keys.h"

#include "runtime/display/Stage.h"

void Util::onEnter(DisplayObject& field, const Object* owner, std::function<void()> call) {
  constexpr int enter = 13;
  field.on(event::keyUp, owner, [&field, call = std::move(call)](KeyEvent& key) {
    if (key.code != enter || key.ctrl || !field.stage()) return;
    if (&field.stage()->objectAt(field.bounds(nullptr).center()) == &field) call();
  });
}
