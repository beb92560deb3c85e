#include "ui/basicwindow/Buttons.h"

RevampedSimpleButtonWithSkin::RevampedSimpleButtonWithSkin(const Ref<DisplayObject>& skin)
    : skin_(skin) {
  add(skin);
  mouseChildren = false;
  handCursor = true;
  Util::addPressFeedback(this, {.over = 20, .down = -20, .scale = 0.95}, skin);
}
